import type { BuildInfo } from './build-info'

/** How the socket's worker runs. */
export type ThreadType = 'shared' | 'web' | 'inline' | 'inline-raw' | 'inline-fn'

/** One object for the life of the page, made by the boot. */
export interface Config {
  host: string
  /** The base address of every request; the region check sets it and may change it. */
  apiHost: string
  actualHost: string
  staticHost: string
  isProdHost: boolean
  buildInfo: BuildInfo
  /** Path, query and hash that the page was opened with. */
  initPath: string
  workerFile: string
  /** A new build runs: local data are emptied once, on the first authenticated connection. */
  purgeOnInit: boolean
  /** The public key of web push. */
  pushKey?: string
  threadType?: ThreadType
  isGuestApp?: boolean
  /** Guest app only. */
  mainAppHost?: string
}
