import type { Config } from '../config'
import { PersistTool } from '../persist'
import type { OwnUser } from '../records/own-user'
import type { Auth, PageMessage, WorkerMessage } from './messages'
import workerFilePath from './zozi.worker?worker&url'

export { workerFilePath }

/** How a page connects. The early script uses the same settings, so that the page can take over. */

type Settings = Pick<Config, 'apiHost' | 'buildInfo' | 'isGuestApp' | 'threadType'>

export function authOf(
  { apiHost, buildInfo, isGuestApp = false }: Settings,
  { user_uid, token }: OwnUser,
  path = '',
): Auth | undefined {
  if (!user_uid || !token || !/^https?:/.test(apiHost)) return undefined
  return { username: user_uid, token, appType: buildInfo.appType, isGuestApp, path }
}

const unprefixed = new PersistTool()

/** All tabs read the same name and so share one worker. */
export const workerName = () => unprefixed.getItem('yarvWorkerName', 'Yarv-Ws-Worker-1', { raw: true })

/** Changes the stored name of a worker that does not answer, so that all tabs start the same new one. */
export function replaceWorker(name: string): void {
  if (workerName() !== name) return
  const number = Number(name.split('-').at(-1))
  unprefixed.setItem('yarvWorkerName', `Yarv-Ws-Worker-${number + 1}`)
}

export function channelOptions({ apiHost, buildInfo, threadType }: Settings) {
  const isApple = window.phoneShell?.platform === 'ios' || buildInfo.safari
  return {
    socketPath: `${apiHost.replace(/^http/, 'ws')}${isApple ? '/iws' : '/ws'}`,
    threadType,
    workerName: workerName(),
    debug: true,
  }
}

export interface PageWorker {
  /** The worker's script could not be loaded. */
  hasFailed?: boolean
  postMessage(message: PageMessage): void
  onmessage: ((event: MessageEvent<WorkerMessage[]>) => void) | null
}

/** Starts the worker, for all tabs or this one. Gives undefined if the socket must run in the page. */
export function startWorker(threadType: string, name: string): PageWorker | undefined {
  const options: WorkerOptions = { name, type: 'module' }
  let thread: SharedWorker | Worker
  if (threadType === 'shared' && 'SharedWorker' in window) thread = new SharedWorker(workerFilePath, options)
  else if (!threadType.startsWith('inline') && 'Worker' in window)
    thread = new Worker(workerFilePath, options)
  else return undefined
  const worker: PageWorker = 'port' in thread ? thread.port : thread
  // An `ErrorEvent` comes from a running worker; any other event means that the script could not be loaded.
  thread.onerror = (event: Event) => (worker.hasFailed ||= !(event instanceof ErrorEvent))
  window.addEventListener('pagehide', ({ persisted }) => {
    // A page in the browser's back/forward cache keeps its socket, because the user may come back to it.
    if (!persisted) worker.postMessage(['_yarv_leave'])
  })
  return worker
}
