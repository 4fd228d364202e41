import { inBatches } from './in-batches'
import { jobs } from './jobs'
import type { Auth, PageMessage, PageMessages, SocketOptions, WorkerMessage } from './messages'
import { lostReply } from './messages'
import { Session } from './session'
import { DROPPED } from './yarv-socket'

/** Gets the messages of the worker to the pages. If it returns false, the message is not sent. */
type Listener = (subject: string, payload: unknown) => unknown

interface Hooks {
  checkInterval?: ReturnType<typeof setInterval>
  /** Installs a listener for every message to the pages. */
  listenRaw?(listener: Listener): void
  /** Installs a listener for pushes. */
  listen?(listener: Listener): void
}

/** Stands for the worker when its code runs in the page's own thread. */
export interface InlineHost extends Hooks {
  isInline: true
  /** Get the messages of the worker. */
  events: ((event: { data: WorkerMessage[] }) => void)[]
  /** Set by the controller. */
  postMessage(message: PageMessage): void
}

/** What the controller needs of a worker's global object. */
interface WorkerGlobal extends Hooks {
  /** Only shared workers have it. */
  onconnect?: ((event: { ports: readonly MessagePort[] }) => void) | null
  postMessage(messages: WorkerMessage[]): void
  addEventListener(type: 'message', listener: (event: { data: PageMessage }) => void): void
}

interface Page {
  options: SocketOptions
  session?: Session
  tell(message: WorkerMessage): void
}

type Answer = (reply: unknown) => void

type Handlers = {
  [Type in keyof PageMessages]: (
    page: Page,
    payload: Parameters<PageMessages[Type]>[0],
    answer: Answer,
    replyId?: string,
  ) => void
}

/**
 * Keeps the sockets of all pages that a worker serves. Pages with the same session share one; no page gets
 * messages of another session, or the replies of another page.
 */
export function yarvWorker(scope: InlineHost | WorkerGlobal): void {
  const pages = new Set<Page>()
  const sessions = new Set<Session>()
  let rawListener: Listener = () => true
  let pushListener: Listener = () => true

  const pagesOf = (session: Session) => [...pages].filter((page) => page.session === session)

  const knownSession = (page: Page, auth: Auth) =>
    [...sessions].find((session) => session.isFor(auth, page.options))

  const openSession = (page: Page, auth: Auth) => {
    const session: Session = new Session(auth, page.options, (message) => {
      for (const { tell } of pagesOf(session)) tell(message)
    })
    sessions.add(session)
    return session
  }

  /** Closes the sockets that no page uses any more. */
  const sweep = () => {
    for (const session of sessions) {
      if (pagesOf(session).length) continue
      session.close(1000, 'RECREATED')
      sessions.delete(session)
    }
  }

  const handlers: Handlers = {
    _yarv_config(page, options) {
      page.options = options
    },
    _yarv_prepare(page, auth) {
      if (!knownSession(page, auth)) openSession(page, auth).open()
    },
    _yarv_connect(page, auth) {
      pages.add(page)
      page.session = knownSession(page, auth) ?? openSession(page, auth)
      sweep()
      page.session.connect()
      page.session.greet(page.tell)
    },
    _yarv_close(page, [code, reason]) {
      page.session?.close(code, reason)
    },
    _yarv_open(page) {
      page.session?.connect()
    },
    _yarv_leave(page) {
      pages.delete(page)
    },

    _yarvSend(page, request, answer, replyId) {
      if (page.session) page.session.send(request, replyId, answer)
      else answer(lostReply())
    },
    _yarvSocketCheck({ session }, mode, answer) {
      answer({ ws: session?.readyState, state: session?.state ?? 'DISCONNECTED' })
      if (mode === 'dc') session?.close(DROPPED)
      else if (mode === 'rc') session?.reopen()
      else session?.check()
    },
    _yarvWorkerCheck(_page, _nothing, answer) {
      answer(true)
    },

    _yarvCreateJob(_page, name, answer) {
      answer(jobs.has(name) ? name : undefined)
    },
    _yarvRunJob(_page, { name, args }, answer) {
      const run = async () => jobs.get(name)?.(...(args as never[]))
      run().then(answer, (failure) => {
        console.error(`The job "${name}" failed`, failure)
        answer(undefined)
      })
    },
  }

  /** Adds a page and gives the function that handles its messages. */
  const addPage = (post: (message: WorkerMessage) => void) => {
    const page: Page = {
      options: { socketPath: '' },
      tell(message) {
        const [type, payload] = message
        if (rawListener(type, payload) === false) return
        if (type === '_yarv_message' && Array.isArray(payload) && pushListener(...payload) === false) return
        post(message)
      },
    }
    pages.add(page)
    return ([type, payload, replyId]: PageMessage) => {
      if (!Object.hasOwn(handlers, type)) return console.error(`unknown message for ${type}`)
      const answer: Answer = (reply) => replyId && page.tell(['_yarv_awaited_reply', [replyId, reply]])
      handlers[type](page, payload as never, answer, replyId)
    }
  }

  scope.checkInterval = setInterval(() => {
    sweep()
    for (const session of sessions) session.check()
  }, 3000)
  scope.listenRaw = (listener) => void (rawListener = listener)
  scope.listen = (listener) => void (pushListener = listener)

  if ('isInline' in scope) {
    scope.postMessage = addPage((message) => {
      for (const hear of scope.events) hear({ data: [message] })
    })
  } else if ('onconnect' in scope) {
    scope.onconnect = ({ ports: [port] }) => {
      const hear = addPage(inBatches((messages) => port?.postMessage(messages)))
      if (port) port.onmessage = ({ data }) => hear(data)
    }
  } else {
    const hear = addPage(inBatches((messages) => scope.postMessage(messages)))
    scope.addEventListener('message', ({ data }) => hear(data))
  }
}
