import type { PhoneShell } from '@/core/phone-shell'
import type { MainRoot } from '@/core/root'
import { runLiveUpdate } from './start'

const socketStays = 120_000
const shortestPause = 5000
const settling = 500
const workerCheckDelay = 5000

/** Closes the connection when the app has been in the background for a while, and reopens it on return. */
export function setupPauseResume(root: MainRoot, shell: PhoneShell): void {
  let lastResume = 0
  let closing: ReturnType<typeof setTimeout> | undefined
  let resuming: ReturnType<typeof setTimeout> | undefined

  function closeLater() {
    clearTimeout(closing)
    closing = setTimeout(() => {
      // During a call the connection stays open, because the server must be able to end the call.
      if (root.currentCall) closeLater()
      else root.yarv?.close(1000, 'PAUSE')
    }, socketStays)
  }

  function resume() {
    root.trigger('resume')
    clearTimeout(closing)
    if (!root.wsConnected) root.wsConnect('app resume', 0)
    root.pushNotificationsClear()
    void runLiveUpdate()
    setTimeout(() => void (root.wsConnected && root.workerCheck()), workerCheckDelay)
  }

  shell.on('pause', () => {
    lastResume = 0
    root.pushNotificationsClear()
    root.trigger('pause')
    closeLater()
  })
  shell.on('resume', () => {
    if (Date.now() - lastResume < shortestPause) return
    lastResume = Date.now()
    clearTimeout(resuming)
    resuming = setTimeout(resume, settling)
  })
}
