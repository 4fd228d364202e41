/*
 * Replaces the browser's WebSocket and SharedWorker with fakes, so that pages, worker and session
 * run in one thread under the control of a test. The socket records what the client sends, and
 * opens, speaks or breaks off when the test says so. Messages reach the other side within the same
 * call, without a turn of the event loop. Both functions replace globals, so they have to run
 * before the client opens anything, and the test has to restore the globals afterwards.
 */
import { vi } from 'vitest'
import type { PageMessage, WorkerMessage } from './messages'
import { yarvWorker } from './yarv-worker'

type Frame = unknown[]

/** Plays the server at the other end of every websocket that the test opens. */
export function scriptedServer() {
  const sockets: ScriptedSocket[] = []
  const server = {
    sockets,
    /** Refuses every connection. */
    isDown: false,
    get socket() {
      return sockets.at(-1)!
    },
  }

  class ScriptedSocket {
    /**
     * The session compares readyState with WebSocket.OPEN and CLOSING, which come from this class
     * once the global is replaced.
     */
    static readonly CONNECTING = 0
    static readonly OPEN = 1
    static readonly CLOSING = 2
    static readonly CLOSED = 3
    readyState = 0
    received: Frame[] = []
    /** How the client closed it. */
    closedWith?: [code?: number, reason?: string]
    onopen?: (event: object) => void
    onmessage?: (event: { data: string }) => void
    onclose?: (event: { code: number; reason: string }) => void

    readonly openedAt = Date.now()

    constructor(readonly url: string) {
      sockets.push(this)
      // Waits for a microtask, because handlers can be attached only after the constructor has
      // returned.
      if (server.isDown) queueMicrotask(() => this.cut())
    }
    send(text: string) {
      this.received.push(JSON.parse(text))
    }
    close(code?: number, reason?: string) {
      if (this.readyState >= 2) return
      this.closedWith = [code, reason]
      // 1005 is what a WebSocket reports when it was closed without a code.
      this.cut(code ?? 1005, reason)
    }

    open() {
      this.readyState = 1
      this.onopen?.({})
    }
    accept(socketId = 'socket') {
      if (!this.readyState) this.open()
      this.say('_acceptAuth', socketId)
      return this
    }
    say(...frame: Frame) {
      this.onmessage?.({ data: JSON.stringify(frame) })
    }
    cut(code = 1006, reason = '') {
      this.readyState = 3
      this.onclose?.({ code, reason })
    }
    /** The requests that arrived, without their ids. */
    get requests() {
      return this.received
        .filter(([name]) => !String(name).startsWith('_'))
        .map(([name, data]) => [name, data])
    }
    /** Answers the last request with this name. */
    reply(name: string, data: unknown) {
      // Of several requests with the same name, the latest gets the reply. Its id takes the place
      // of the event name in the frame.
      const replyId = this.received.findLast(([event]) => event === name)?.[2]
      this.say(replyId, data)
    }
  }
  vi.stubGlobal('WebSocket', ScriptedSocket)

  return server
}

type SharedScope = Parameters<typeof yarvWorker>[0] & { onconnect(event: object): void }

/** Shared workers: pages that give the same name reach the same one. */
export function scriptedSharedWorkers() {
  const scopes = new Map<string, SharedScope>()

  class ScriptedWorker {
    port = {
      onmessage: undefined as ((event: { data: WorkerMessage[] }) => void) | undefined,
      // The copy keeps page and worker from sharing objects, as a real port does.
      postMessage: (message: PageMessage) => this.workerSide.onmessage?.({ data: structuredClone(message) }),
    }
    workerSide = {
      onmessage: undefined as ((event: { data: PageMessage }) => void) | undefined,
      postMessage: (messages: WorkerMessage[]) => this.port.onmessage?.({ data: structuredClone(messages) }),
    }
    constructor(_path: string, { name }: { name: string }) {
      const scope = scopes.get(name) ?? ({ onconnect: null } as unknown as SharedScope)
      // Runs once per name and has to set onconnect, which is then called for each page.
      if (!scopes.has(name)) yarvWorker(scope)
      scopes.set(name, scope)
      scope.onconnect({ ports: [this.workerSide] })
    }
  }
  vi.stubGlobal('SharedWorker', ScriptedWorker)
}
