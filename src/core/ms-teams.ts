/** What the client uses of the library that Microsoft Teams gives to the pages inside it. */
interface MsTeamsHost {
  app: {
    initialize(): Promise<void>
    getContext(): Promise<HostContext>
    registerOnThemeChangeHandler(handler: (theme: string) => void): void
    openLink(link: string): Promise<void>
  }
  authentication: { getAuthToken(): Promise<string> }
  teamsCore?: {
    /** The handler answers whether it needs time; then the host waits for `readyToUnload`. */
    registerBeforeUnloadHandler(handler: (readyToUnload: () => void) => boolean): void
  }
}

interface HostContext {
  app: { theme: string; host: { name: string; clientType: string } }
  page?: { id?: string; subPageId?: string }
  user?: { id: string; [detail: string]: unknown }
}

export interface MsTeamsContext {
  /** "default" is the light one. */
  theme: string
  isTeams: boolean
  isDesktopApp: boolean
  user?: HostContext['user']
}

/** The host's library, or nothing outside Microsoft Teams. */
export const msTeamsHost = (): MsTeamsHost | undefined =>
  (globalThis as { microsoftTeams?: MsTeamsHost }).microsoftTeams

/** Where the page runs, or null outside Microsoft Teams. */
export async function getMsTeamsContext(): Promise<MsTeamsContext | null> {
  const host = msTeamsHost()
  if (!host) return null
  try {
    await host.app.initialize()
    const { app, user } = await host.app.getContext()
    return {
      theme: app.theme,
      isTeams: ['Teams', 'TeamsModern'].includes(app.host.name),
      isDesktopApp: app.host.clientType === 'desktop',
      user,
    }
  } catch {
    return null
  }
}
