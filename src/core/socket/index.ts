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

/** Tabs that share a worker share the socket's id too. */
const page = uuid().slice(0, 8)
let replyIdCount = 0

export const __genReplyId = (name: string, socketId = 'init') =>
  `_reply:${name}:${socketId}:${page}:${++replyIdCount}`

/**
 * Somebody waits to read the histories, and to mention whom they name; a worker whose sign of life waits behind a flood
 * would be taken for dead: they go before everything else.
 */
const urgent = /^_reply:((chat|team-message)-history|get-contact-objs|_yarvWorkerCheck):/
const isUrgent = ([type, payload]: WorkerMessage) => type === '_yarv_awaited_reply' && urgent.test(payload[0])

/** Finds or starts the worker, which runs inside the page where the browser can do no better. */
function workerFor(
  { threadType = 'shared', workerName = 'Yarv-Ws-Worker' }: YarvOptions,
  hear: (messages: WorkerMessage[]) => void,
): Pick<PageWorker, 'postMessage' | 'hasFailed'> {
  const onmessage = ({ data }: { data: WorkerMessage[] }) => hear(data)
  const worker = takeEarlyWorker(threadType, workerName) ?? startWorker(threadType, workerName)
  if (worker) return Object.assign(worker, { onmessage })
  // Hardly any page needs it.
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

  /** The server takes requests for the session that the page holds. */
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

  /** Closes the socket for all pages of the session. With the reason "LOGOUT" nothing that waits is sent any more. */
  close(code?: number, reason?: string): void {
    void this.postToWorkerThread('_yarv_close', [code, reason])
    if (reason !== 'LOGOUT') return
    this.hasSignedOut = true
    this.forget()
  }

  /** Nobody is signed in here: the page needs no socket until it connects again. */
  leave(): void {
    void this.postToWorkerThread('_yarv_leave')
  }

  /** Ends this client; its worker goes on for other pages. */
  retire(): void {
    this.isRetired = true
    this.leave()
    this.forget()
  }

  /** Gives the server's reply, and at once nothing when none is wanted. */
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

  /** On a busy machine, for example when a browser brings back many tabs, a healthy worker takes seconds. */
  pingCheck(): Promise<boolean> {
    return this.answersWithin(5000)
  }

  /** Gives a function that does one of the worker's jobs there. */
  async createJob(name: string): Promise<((...args: unknown[]) => Promise<unknown>) | undefined> {
    if ((await this.postToWorkerThread('_yarvCreateJob', name)) !== name) return undefined
    return (...args) => this.postToWorkerThread('_yarvRunJob', { name, args })
  }

  /** Everything that the page says to the worker; gives the answer where there is one. */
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

  /** The worker will never answer. */
  get isWorkerMissing(): boolean {
    return !!this.worker.hasFailed
  }

  /** Waits in steps: a busy page takes the worker's answer between them. */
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
    // While the state was told, the page may not have known yet who uses it.
    this.follow('CONNECTED')
    // Whoever asks to connect again is told again.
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
      // A machine that wakes up may be accepted before any timer has run.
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
