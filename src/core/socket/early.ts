import { findApiHost, firstRegion } from '../api-hosts'
import { buildInfo } from '../build-info'
import type { Config, ThreadType } from '../config'
import type { Answer } from '../http'
import { askServer } from '../http'
import { persist } from '../persist'
import type { Envelope } from '../protocol'
import { readStoredSession } from '../stored-session'
import { wait } from '../wait'
import type { PageWorker } from './channel'
import { authOf, channelOptions, startWorker } from './channel'
import type { PageMessages } from './messages'

type Status = Promise<Answer<Envelope & { status?: string }>>

/** What the early script has started while the page was still loading. The page takes it over. */
interface EarlyStart {
  worker?: PageWorker
  /** Kind and name of the worker. */
  thread: string
  status?: Status
  apiHost: string
  /** Settles when the worker answers. */
  isRunning: Promise<unknown>
}

declare global {
  var earlyStart: EarlyStart | undefined
}

/** The storage key with which a tester runs the socket inside the page. */
export const forcedInline = 'FORCE_INLINE_WORKER'

/** How long to wait for the server's status (ms). Connecting during maintenance signs the user out. */
export const statusPatience = 1300

/** How long the app waits for its worker (ms). */
const startPatience = 100

const threadOf = (threadType: ThreadType, workerName: string) => `${threadType} ${workerName}`

export const askStatus = (apiHost: string): Status => askServer(`${apiHost}/api/status`)

/**
 * Connects the signed-in user while the page is still loading, which saves time on a slow connection. Sends
 * no requests yet, because pushes are lost until the page has restored the session.
 */
export async function connectEarly(
  threadType: 'shared' | 'web',
  { isGuestApp }: Pick<Config, 'isGuestApp'> = {},
): Promise<void> {
  const host = buildInfo.host.replace(/\/$/, '')
  const apiHost = findApiHost(host, firstRegion(host)) ?? ''
  const settings = { apiHost, buildInfo, isGuestApp, threadType }
  const session = () => readStoredSession()?.userObj ?? {}
  const auth = authOf(settings, session(), location.pathname)
  if (!auth || persist.getItem(forcedInline)) return

  const { workerName, socketPath, debug } = channelOptions(settings)
  const worker = startWorker(threadType, workerName)
  if (!worker) return
  const tell = <Type extends keyof PageMessages>(type: Type, payload: Parameters<PageMessages[Type]>[0]) =>
    worker.postMessage([type, payload])
  tell('_yarv_config', { socketPath, debug })
  tell('_yarv_prepare', auth)
  worker.postMessage(['_yarvWorkerCheck', undefined, 'early'])
  const isRunning = new Promise((resolve) => (worker.onmessage = resolve))

  const status = askStatus(apiHost)
  const early: EarlyStart = {
    worker,
    thread: threadOf(threadType, workerName),
    status,
    apiHost,
    isRunning,
  }
  globalThis.earlyStart = early
  const answer = await Promise.race([status.catch(() => undefined), wait(statusPatience)])
  const isWell = (answer?.body.status ?? 'OK') === 'OK'
  // The page may have taken the worker, or the user may have signed out in another tab.
  if (isWell && early.worker && session().token === auth.token) tell('_yarv_connect', auth)
}

/** Waits for the early worker, which cannot start while the page's thread builds the app. */
export const earlyWorkerRuns = () => Promise.race([globalThis.earlyStart?.isRunning, wait(startPatience)])

/** Gives the worker that already runs if it has this type and name; otherwise the page leaves it. */
export function takeEarlyWorker(threadType: ThreadType, workerName: string): PageWorker | undefined {
  const early = globalThis.earlyStart
  const worker = early?.worker
  if (!early || !worker) return undefined
  early.worker = undefined
  if (early.thread === threadOf(threadType, workerName)) return worker
  worker.postMessage(['_yarv_leave'])
}

/** Gives the status request that is already running, if it goes to this server. */
export function takeEarlyStatus(apiHost: string): Status | undefined {
  const early = globalThis.earlyStart
  const status = early?.apiHost === apiHost ? early.status : undefined
  if (early) early.status = undefined
  return status
}
