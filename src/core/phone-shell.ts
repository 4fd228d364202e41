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
  /** Begins a new file among the phone's documents, with content in base64; gives its address. */
  write(name: string, content: string): Promise<string>
  /** Adds content in base64 to that file. */
  append(name: string, content: string): Promise<void>
}

type Permission = 'granted' | 'denied' | 'prompt'

/** The phone's own push service. */
export interface PhonePush {
  permission(): Promise<Permission>
  askPermission(): Promise<Permission>
  /** Asks for the device's push token; the listener hears it. */
  register(): Promise<void>
  onRegistration(handler: (token: string) => void, failed: (failure: unknown) => void): Promise<void>
  /** Somebody tapped a notification; the data is the server's. */
  onTap(handler: (data: unknown) => void): Promise<void>
  removeListeners(): Promise<void>
  /** Takes all notifications out of the system's list. */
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

/** Metres per square second, gravity included. */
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
  /** What the server wants to know of the phone that it sends notifications to. */
  describeDevice?(): Promise<{ uuid: string; platform: string; version: string; model: string }>
  /** The app goes to the background, and comes back. */
  on(event: 'pause' | 'resume', handler: () => void): void
  /** The system opens one of the app's addresses. */
  onUrlOpen(handler: (url: string) => void): void
  /** Takes the place of earlier listeners. */
  followKeyboard(handlers: KeyboardHandlers): Promise<void>
  /** Gives what ends it. */
  watchMovement?(handler: (movement: Movement) => void): () => void
  push: PhonePush
  /** An HTTP request that is bound by no web view's origin rules. */
  request(options: {
    url: string
    method?: string
    headers?: Record<string, string>
    credentials?: RequestCredentials
    data?: unknown
  }): Promise<{ status: number; data: unknown }>
  hideSplashScreen(): void
  /** Brings new versions of the client without the shop. */
  liveUpdate?: {
    setChannel(name: string): Promise<void>
    /** This version has started well; gives what the shell knows about it. */
    ready(): Promise<unknown>
  }
  files: PhoneFiles
  /**
   * Opens somebody else's page over the app: a white bar to close it, no address, no zoom, and the phone's own
   * back button does nothing. `onExit` is called however it closes.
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
  /** Dresses the status bar for a light or dark page; a colour fills the bars around the page. */
  setBars(scheme: 'light' | 'dark', color?: string): void
  /** iOS only: also shows the bar above the keyboard. */
  setKeyboard(look: 'default' | 'light' | 'dark'): void
}

declare global {
  interface Window {
    phoneShell?: PhoneShell
  }
}
