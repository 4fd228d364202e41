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

/** What the native shell of the phone build offers to the page inside it. */
export interface PhoneShell {
  platform: 'ios' | 'android'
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
  liveUpdate: {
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
  /** Whether the system lets the app notify the user. */
  pushPermission?(): Promise<'granted' | 'denied' | 'prompt'>
  /** Dresses the status bar for a light or dark page; a colour fills the bars around the page. */
  setBars(scheme: 'light' | 'dark', color?: string): void
  /** iOS only. */
  setKeyboard(look: 'default' | 'light' | 'dark'): void
}

declare global {
  interface Window {
    phoneShell?: PhoneShell
  }
}
