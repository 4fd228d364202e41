import type { MainRoot } from '@/core/root'
import { wait } from '@/core/wait'

const startedAt = Date.now()
const splashShown = 1500
const themeFollows = 500

/** Hides the splash screen after a minimum time, so that it does not flicker. */
export async function hideSplashScreen(root?: MainRoot): Promise<void> {
  await wait(startedAt + splashShown - Date.now())
  window.phoneShell?.hideSplashScreen()
  await wait(themeFollows)
  root?.handleDarkModePreference()
}

/** Tells the phone shell that this version works, so that it keeps it and fetches the next. */
export async function runLiveUpdate(): Promise<void> {
  const shell = window.phoneShell
  if (!shell?.liveUpdate) return
  const channel = `production-${shell.platform}-v2`
  try {
    await shell.liveUpdate.setChannel(channel)
    console.warn('Live update:', channel, await shell.liveUpdate.ready())
  } catch (failure) {
    console.error('The live update failed', failure)
  }
}
