import { loadPatiently } from './lazy'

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
  isPhone: boolean
  /** What the link that opened the tab wants to be shown. */
  subPageId?: string
  user?: HostContext['user']
}

/** The host's tab has been opened in this window: any other page around ours would leave the library without an answer. */
const tabMark = 'inMsTeamsTab'

/** The host's library, or nothing outside Microsoft Teams. */
export const msTeamsHost = (): MsTeamsHost | undefined =>
  (globalThis as { microsoftTeams?: MsTeamsHost }).microsoftTeams

/** Connects the page to Microsoft Teams. Only the tab does so; the pages that follow it there find the way by themselves. */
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
