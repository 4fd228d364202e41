import type { BuildInfo } from './build-info'

/** How the socket's worker runs. */
export type ThreadType = 'shared' | 'web' | 'inline' | 'inline-raw' | 'inline-fn'

/** The settings of the page. The boot code makes one object, which lives as long as the page. */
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
  /** Set when a new build runs: local data is cleared once, on the first authenticated connection. */
  purgeOnInit: boolean
  /** The public key of web push. */
  pushKey?: string
  threadType?: ThreadType
  isGuestApp?: boolean
  /** Guest app only. */
  mainAppHost?: string
}
