export type SocketState = 'DISCONNECTED' | 'CONNECTING' | 'WAITING_AUTH' | 'CONNECTED'

/** The user for whom the socket is opened. */
export interface Auth {
  /** The user's uid. */
  username: string
  /** The session token. */
  token: string
  appType: string
  isGuestApp: boolean
  /** The path of the page. */
  path: string
}

export interface SocketOptions {
  socketPath: string
  /** How much longer the pause before each further attempt to reopen gets, in milliseconds. */
  timeout?: number
  maxAttempts?: number
  /** Logs the steps of connecting. */
  debug?: boolean
}

export interface ClosedSocket {
  reason: string
  code: number
}

/** With the time at which it was made, in epoch milliseconds. */
export type SocketRequest = [event: string, data: unknown, noReply: boolean, madeAt: number]

/** The longest that a request waits to be sent, and then for its reply, in milliseconds. */
export const patience = 120_000

/** Whether a request is too old to be sent. "Give 5 mg now" must not arrive hours later as if it were new. */
export const isTooLate = ([, , , madeAt]: SocketRequest) => Date.now() - madeAt >= patience

/** The messages of a page to the worker, with their answers. Only names without "_yarv_" are answered. */
export interface PageMessages {
  _yarv_config(options: SocketOptions): void
  /** Opens a socket without signing in. It closes soon unless a page connects with the same session. */
  _yarv_prepare(auth: Auth): void
  _yarv_connect(auth: Auth): void
  _yarv_close(how: [code?: number, reason?: string]): void
  _yarv_open(): void
  /** The page needs no socket until it connects again. */
  _yarv_leave(): void
  _yarvSend(request: SocketRequest): unknown
  /** "dc" drops the connection, "rc" opens it anew. */
  _yarvSocketCheck(mode?: 'dc' | 'rc'): { ws?: number; state: SocketState }
  _yarvWorkerCheck(): true
  _yarvCreateJob(name: string): string | undefined
  _yarvRunJob(job: { name: string; args: unknown[] }): unknown
}

export type PageMessage = [type: keyof PageMessages, payload?: unknown, replyId?: string]

/** A push, or the text of a frame that is not one. */
export type Push = [event: string, data: unknown] | string

/**
 * The messages of the worker to a page. The session token says whose socket a message is about, because
 * another user may have signed in on the page meanwhile.
 */
export type WorkerMessage =
  | [type: '_yarv_awaited_reply', reply: [replyId: string, data: unknown], session?: undefined]
  | [type: '_yarv_state', state: SocketState, session: string]
  | [type: '_yarv_acceptauth', socketId: string, session: string]
  | [type: '_yarv_denyauth', nothing: null, session: string]
  | [type: '_yarv_closed', closed: ClosedSocket, session: string]
  | [type: '_yarv_message', push: Push, session: string]

const lostText = 'The connection was lost, please try again.'

/** Stands for an answer of the server that can't come any more. */
export const lostReply = () => ({ error: lostText })

/** Whether the reply was lost. The server may have carried out the request all the same. */
export const isLostReply = ({ error }: { error?: unknown }) => error === lostText

export const logger = (...args: unknown[]) => console.log('@@@ WS', ...args)
