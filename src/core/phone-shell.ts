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
}

declare global {
  interface Window {
    phoneShell?: PhoneShell
  }
}
