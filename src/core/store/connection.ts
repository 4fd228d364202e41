import type { DataOf, Envelope, ReplyOf, RequestArguments, RequestName } from '../protocol'

/** The realtime channel and `wsApi`, the one request call of every store. */
export interface ConnectionStore {
  /** True at once when the server accepts us, false 5 s after the channel is lost at the earliest. */
  wsConnected: boolean
  /** Names of the first loads that are done since signing in. */
  wsComplete: string[]
  wsCompleted(name: string): void
  wsReady(name: string): boolean
  wsConnect(reason: string): void
  /**
   * Sends one request. Never throws: whoever waits gets an envelope, with `error`
   * when the connection or the answer was lost.
   */
  wsApi<N extends RequestName>(name: N, ...args: RequestArguments<N>): Promise<ReplyOf<N>>
  /** Whether an answer is a success. Otherwise its error is shown. */
  succeeded(reply: Envelope | void): boolean
}

export type { DataOf }
