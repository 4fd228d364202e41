export type PhonePictureSource = 'camera' | 'photos'

/** "granted", "limited" or a refusal. */
type PhonePermission = string

/** The camera, the picture library and the documents of the phone. Pictures come as data URLs. */
export interface PhoneFiles {
  /** Has no entry for a camera that is not there. */
  permissions(): Promise<Partial<Record<PhonePictureSource, PhonePermission>>>
  requestPermission(source: PhonePictureSource): Promise<PhonePermission>
  takePhoto(settings: {
    /** Percent. */
    quality: number
    allowEditing: boolean
    correctOrientation: boolean
  }): Promise<string>
  choosePhotos(limit: number): Promise<string[]>
  chooseDocument(mime: string): Promise<{ name?: string; mime: string; size: number; path: string }[]>
  /** The content in base64. */
  read(path: string): Promise<string>
  /** Creates a file among the phone's documents, with content in base64; gives its address. */
  write(name: string, content: string): Promise<string>
  /** Adds content in base64 to that file. */
  append(name: string, content: string): Promise<void>
}

type Permission = 'granted' | 'denied' | 'prompt'

/** The phone's own push service. */
export interface PhonePush {
  permission(): Promise<Permission>
  askPermission(): Promise<Permission>
  /** Requests the device's push token, which the handler of `onRegistration` gets. */
  register(): Promise<void>
  onRegistration(handler: (token: string) => void, failed: (failure: unknown) => void): Promise<void>
  /** Called when the user taps a notification; the data comes from the server. */
  onTap(handler: (data: unknown) => void): Promise<void>
  removeListeners(): Promise<void>
  /** Removes all notifications from the system's list. */
  clearDelivered(): Promise<void>
  /** Android only: each sound has a channel of its own. */
  channels?: {
    create(channel: { id: string; name: string; sound?: string }): Promise<void>
    list(): Promise<string[]>
    remove(id: string): Promise<void>
  }
}

/** Heights in CSS pixels. */
export interface KeyboardHandlers {
  willShow(height: number): void
  didShow(height: number): void
  willHide(): void
  didHide(): void
}

/** Acceleration in metres per second squared, gravity included. */
export interface Movement {
  x: number
  y: number
  z: number
  /** Milliseconds. */
  timestamp: number
}

/** What the native shell of the phone build offers to the page inside it. */
export interface PhoneShell {
  platform: 'ios' | 'android'
  appInfo(): Promise<{ version: string }>
  /** Describes the phone to the server, which sends notifications to it. */
  describeDevice?(): Promise<{ uuid: string; platform: string; version: string; model: string }>
  /** Called when the app goes to the background ("pause") or comes back ("resume"). */
  on(event: 'pause' | 'resume', handler: () => void): void
  /** Called when the system opens an address of the app. */
  onUrlOpen(handler: (url: string) => void): void
  /** Replaces earlier handlers. */
  followKeyboard(handlers: KeyboardHandlers): Promise<void>
  /** Gives a function that ends it. */
  watchMovement?(handler: (movement: Movement) => void): () => void
  push: PhonePush
  /** Sends an HTTP request that the web view's origin rules do not apply to. */
  request(options: {
    url: string
    method?: string
    headers?: Record<string, string>
    credentials?: RequestCredentials
    data?: unknown
  }): Promise<{ status: number; data: unknown }>
  hideSplashScreen(): void
  /** Installs new versions of the client without the app store. */
  liveUpdate?: {
    setChannel(name: string): Promise<void>
    /** Tells the shell that this version has started; gives what the shell knows about it. */
    ready(): Promise<unknown>
  }
  files: PhoneFiles
  /**
   * Opens an external page over the app: a white bar to close it, no address, no zoom, and the phone's back
   * button does nothing. `onExit` is called in every case when it closes.
   */
  openBrowser(url: string, onExit: () => void): { close(): void }
  /** Hands a file to another app; fails with "Share canceled" when none is chosen. */
  share(file: { title: string; url: string }): Promise<void>
  /** Keeps the sound of a video call going while the app is in the background. */
  callManager?: {
    checkMicrophonePermission(): Promise<{ granted: boolean }>
    startAudioService(): Promise<void>
    stopAudioService(): Promise<void>
  }
  /** Sets the status bar for a light or dark page; `color` fills the bars around the page. */
  setBars(scheme: 'light' | 'dark', color?: string): void
  /** iOS only: also shows the bar above the keyboard. */
  setKeyboard(look: 'default' | 'light' | 'dark'): void
}

declare global {
  interface Window {
    phoneShell?: PhoneShell
  }
}
