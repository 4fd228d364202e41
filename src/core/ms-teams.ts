import { loadPatiently } from './lazy'

/** The part of the Microsoft Teams library that the client uses. */
interface MsTeamsHost {
  app: {
    initialize(): Promise<void>
    getContext(): Promise<HostContext>
    registerOnThemeChangeHandler(handler: (theme: string) => void): void
    openLink(link: string): Promise<void>
  }
  authentication: { getAuthToken(): Promise<string> }
  teamsCore?: {
    /** If the handler returns true, the host waits for `readyToUnload`. */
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
  isPhone: boolean
  /** The content that the link to the tab asks for. */
  subPageId?: string
  user?: HostContext['user']
}

/** Set when this window is a tab in Microsoft Teams. In any other frame, the library gets no answer. */
const tabMark = 'inMsTeamsTab'

/** The host's library, or nothing outside Microsoft Teams. */
export const msTeamsHost = (): MsTeamsHost | undefined =>
  (globalThis as { microsoftTeams?: MsTeamsHost }).microsoftTeams

/** Connects the page to Microsoft Teams. Later pages in the same tab do so in `getMsTeamsContext`. */
export async function loadMsTeamsHost(): Promise<void> {
  const { loadLibrary } = await loadPatiently(() => import('./ms-teams-library'))
  await loadLibrary()
  await msTeamsHost()!.app.initialize()
  sessionStorage.setItem(tabMark, 'yes')
}

/** Where the page runs, or null outside Microsoft Teams. */
export async function getMsTeamsContext(): Promise<MsTeamsContext | null> {
  try {
    if (!msTeamsHost() && sessionStorage.getItem(tabMark)) await loadMsTeamsHost()
    const host = msTeamsHost()
    if (!host) return null
    await host.app.initialize()
    const { app, page, user } = await host.app.getContext()
    return {
      theme: app.theme,
      isTeams: ['Teams', 'TeamsModern'].includes(app.host.name),
      isDesktopApp: app.host.clientType === 'desktop',
      isPhone: ['ios', 'android'].includes(app.host.clientType),
      subPageId: page?.subPageId,
      user,
    }
  } catch {
    return null
  }
}
