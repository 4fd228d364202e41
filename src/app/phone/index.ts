import type { MainRoot } from '@/core/root'
import { hideSplashScreen, runLiveUpdate } from './start'
import { createCapacitorShell } from './capacitor-shell'
import { setupNativeApp } from './native-app'
import { setupPauseResume } from './pause-resume'
import { createPushService } from './push-service'

export { hideSplashScreen }

// Keeps a shell that the phone app has set already.
window.phoneShell ??= createCapacitorShell()

/** Connects the client with the phone. Does nothing in a browser, where developers open this build, too. */
export function setupPhone(root: MainRoot): void {
  const shell = window.phoneShell
  if (!shell) return
  void hideSplashScreen(root)
  void runLiveUpdate()
  setupNativeApp(root, shell)
  setupPauseResume(root, shell)

  const service = createPushService(root, shell.push)
  void service.initPushHandlers()
  root.when(root, 'connected', () => service.initPushRegistration())
  root.when(root, 'resume', () => service.clearNotifications())
  root.when(root, 'reregister-push-service', (wish) => service.redoPushRegistration(wish))
}
