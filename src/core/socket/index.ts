import { v4 as uuid } from 'uuid'
import type { ThreadType } from '../config'
import { loadPart } from '../lazy'
import { inSlices } from './in-slices'
import type {
  Auth,
  ClosedSocket,
  PageMessages,
  Push,
  SocketOptions,
  SocketRequest,
  SocketState,
  WorkerMessage,
} from './messages'
import type { PageWorker } from './channel'
import { startWorker } from './channel'
import { takeEarlyWorker } from './early'
import { isTooLate, logger, lostReply, patience } from './messages'
import type { InlineHost } from './yarv-worker'

export { lostReply, logger }

interface Callbacks {
  onmessage(push: Push): void
  onstatechange(state: SocketState): void
  onauthenticated(socketId: string): void
  onconnect(): void
  ondenyauth(): void
  onclose(closed: ClosedSocket): void
}

export interface YarvOptions extends SocketOptions, Partial<Callbacks> {
  threadType?: ThreadType
  /** Pages that give the same name share one worker. */
  workerName?: string
  /** The token of the session that the page holds at the moment. */
  session(): string | undefined
}

type Settle = (reply: unknown) => void

interface Waiting {
  request: SocketRequest
  /** The session that the request belongs to; none when it was made before signing in. */
  session?: string
  settle: Settle
  expiry: ReturnType<typeof setTimeout>
}

/** Part of each reply id, because tabs that share a worker also share the socket's id. */
const page = uuid().slice(0, 8)
let replyIdCount = 0

export const __genReplyId = (name: string, socketId = 'init') =>
  `_reply:${name}:${socketId}:${page}:${++replyIdCount}`

/**
 * These replies overtake all other messages: the user waits for histories and for people to mention, and a
 * worker whose check is answered late would count as dead.
 */
const urgent = /^_reply:((chat|team-message)-history|get-contact-objs|_yarvWorkerCheck):/
const isUrgent = ([type, payload]: WorkerMessage) => type === '_yarv_awaited_reply' && urgent.test(payload[0])

/** Takes over or starts the worker. If the browser supports no worker, its code runs inside the page. */
function workerFor(
  { threadType = 'shared', workerName = 'Yarv-Ws-Worker' }: YarvOptions,
  hear: (messages: WorkerMessage[]) => void,
): Pick<PageWorker, 'postMessage' | 'hasFailed'> {
  const onmessage = ({ data }: { data: WorkerMessage[] }) => hear(data)
  const worker = takeEarlyWorker(threadType, workerName) ?? startWorker(threadType, workerName)
  if (worker) return Object.assign(worker, { onmessage })
  // Loaded on demand, because hardly any page needs it.
  const host: InlineHost = { isInline: true, events: [onmessage], postMessage: () => {} }
  const begun = loadPart(() => import('./yarv-worker')).then(({ yarvWorker }) => yarvWorker(host))
  return {
    postMessage: (message) =>
      void begun.then(
        () => host.postMessage(message),
        () => {},
      ),
  }
}

/** The page's side of the realtime channel. */
export class YarvClient implements Callbacks {
  /** As the worker last reported it. */
  state: SocketState = 'DISCONNECTED'
  socketId?: string

  onmessage: Callbacks['onmessage'] = () => {}
  onstatechange: Callbacks['onstatechange'] = () => {}
  onauthenticated: Callbacks['onauthenticated'] = () => {}
  onconnect: Callbacks['onconnect'] = () => {}
  ondenyauth: Callbacks['ondenyauth'] = () => {}
  onclose: Callbacks['onclose'] = () => {}

  private readonly session: YarvOptions['session']
  /** The session that the server has accepted. */
  private acceptedSession?: string
  private hasSignedOut = false
  private isRetired = false
  /** Requests that leave when the server accepts the session. */
  private queue: Waiting[] = []
  private readonly replies = new Map<string, Settle>()
  private readonly worker: ReturnType<typeof workerFor>
  private options: SocketOptions

  constructor(options: YarvOptions) {
    const { threadType, workerName, session, socketPath, timeout, maxAttempts, debug, ...callbacks } = options
    this.session = session
    Object.assign(this, callbacks)
    const hear = inSlices((message: WorkerMessage) => {
      if (!this.isRetired) this.hear(message)
      return message[0] === '_yarv_awaited_reply'
    }, isUrgent)
    this.worker = workerFor(options, hear)
    this.options = { socketPath, timeout, maxAttempts, debug }
    void this.postToWorkerThread('_yarv_config', this.options)
    if (debug) logger('started', threadType, workerName)
  }

  get socketPath(): string {
    return this.options.socketPath
  }
  set socketPath(socketPath) {
    if (socketPath === this.socketPath) return
    this.options = { ...this.options, socketPath }
    void this.postToWorkerThread('_yarv_config', this.options)
  }

  /** Whether the server has accepted the session that the page holds. */
  get isAccepted(): boolean {
    const session = this.session()
    return this.state === 'CONNECTED' && !!session && session === this.acceptedSession
  }

  connect(auth: Auth): void {
    void this.postToWorkerThread('_yarv_connect', auth)
  }

  open(): void {
    void this.postToWorkerThread('_yarv_open')
  }

  /** Closes the socket for all pages of the session. The reason "LOGOUT" also drops waiting requests. */
  close(code?: number, reason?: string): void {
    void this.postToWorkerThread('_yarv_close', [code, reason])
    if (reason !== 'LOGOUT') return
    this.hasSignedOut = true
    this.forget()
  }

  /** Gives up the page's socket until it connects again, because no user is signed in. */
  leave(): void {
    void this.postToWorkerThread('_yarv_leave')
  }

  /** Ends this client; its worker continues for other pages. */
  retire(): void {
    this.isRetired = true
    this.leave()
    this.forget()
  }

  /** Sends a request and gives the server's reply; with `noReply`, it resolves at once. */
  async send(event: string, data?: unknown, noReply = false): Promise<unknown> {
    // During a sign-in, a request may be made just before the session is set.
    if (!this.session()) await null
    const request: SocketRequest = [event, data, noReply, Date.now()]
    if (this.isAccepted) return this.postToWorkerThread('_yarvSend', request)
    const session = this.session()
    // Screens that close after a sign-out must not send under the next user.
    if (!session && this.hasSignedOut) return lostReply()
    const reply = new Promise((settle) => {
      const expiry = setTimeout(() => {
        this.queue = this.queue.filter((waiting) => waiting.request !== request)
        settle(lostReply())
      }, patience)
      this.queue.push({ request, session, settle, expiry })
    })
    return noReply ? undefined : reply
  }

  socketCheck(mode?: 'dc' | 'rc') {
    return this.postToWorkerThread('_yarvSocketCheck', mode) as Promise<{ ws?: number; state: SocketState }>
  }

  workerCheck(): Promise<boolean> {
    return this.answersWithin(200)
  }

  /** Like `workerCheck`, but gives the worker more time, because it takes seconds on a busy machine. */
  pingCheck(): Promise<boolean> {
    return this.answersWithin(5000)
  }

  /** Gives a function that runs one of the worker's jobs; undefined if the worker does not know the job. */
  async createJob(name: string): Promise<((...args: unknown[]) => Promise<unknown>) | undefined> {
    if ((await this.postToWorkerThread('_yarvCreateJob', name)) !== name) return undefined
    return (...args) => this.postToWorkerThread('_yarvRunJob', { name, args })
  }

  /** Sends a message to the worker and gives its answer, if there is one. */
  postToWorkerThread<Type extends keyof PageMessages>(
    type: Type,
    payload?: Parameters<PageMessages[Type]>[0],
  ): Promise<unknown> {
    const [name, , noReply] = type === '_yarvSend' ? (payload as SocketRequest) : [type]
    if (noReply || type.startsWith('_yarv_')) {
      this.worker.postMessage([type, payload])
      return Promise.resolve()
    }
    const replyId = __genReplyId(name, this.socketId)
    return new Promise((settle) => {
      this.replies.set(replyId, settle)
      this.worker.postMessage([type, payload, replyId])
    })
  }

  /** Whether the worker's script could not be loaded, so that it will never answer. */
  get isWorkerMissing(): boolean {
    return !!this.worker.hasFailed
  }

  /** Waits in steps, because a busy page receives the worker's answer between them. */
  private async answersWithin(patience: number): Promise<boolean> {
    const answer = this.postToWorkerThread('_yarvWorkerCheck')
    const step = () => new Promise((resolve) => setTimeout(resolve, patience / 4))
    for (let steps = 0; steps < 4 && !this.isWorkerMissing; steps++)
      if ((await Promise.race([answer, step()])) === true) return true
    return false
  }

  private hear([type, payload, session]: WorkerMessage): void {
    if (type === '_yarv_awaited_reply') {
      const [replyId, reply] = payload
      const settle = this.replies.get(replyId)
      this.replies.delete(replyId)
      return settle?.(reply)
    }
    const isOurs = session === this.session()
    if (type === '_yarv_state') return this.follow(isOurs ? payload : 'DISCONNECTED', isOurs)
    // Messages for the user who was signed in before are dropped.
    if (!isOurs) return
    if (type === '_yarv_message') return this.onmessage(payload)
    if (type === '_yarv_denyauth') return this.ondenyauth()
    if (type === '_yarv_closed') return this.onclose(payload)
    this.socketId = payload
    // The page may have ignored the state message, if it came before the session was restored.
    this.follow('CONNECTED')
    // The worker repeats this message when a page connects again.
    if (session === this.acceptedSession) return
    this.acceptedSession = session
    this.release()
    this.onauthenticated(payload)
    this.onconnect()
  }

  private follow(state: SocketState, isOurs = true): void {
    if (state === this.state) return
    this.state = state
    if (state !== 'CONNECTED') this.acceptedSession = undefined
    if (isOurs) this.onstatechange(state)
  }

  private release(): void {
    for (const { request, session, settle, expiry } of this.queue.splice(0)) {
      clearTimeout(expiry)
      const isOurs = !session || session === this.acceptedSession
      // After the machine has slept, the server may accept the session before any timer has run.
      settle(isOurs && !isTooLate(request) ? this.postToWorkerThread('_yarvSend', request) : lostReply())
    }
  }

  /** Gives every waiting request an error as its answer. */
  private forget(): void {
    const waiting = [...this.replies.values(), ...this.queue.map(({ settle }) => settle)]
    this.replies.clear()
    this.queue = []
    for (const settle of waiting) settle(lostReply())
  }
}
