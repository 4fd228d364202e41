import { createApp } from 'vue'
import type { Router } from 'vue-router'
import type { Toaster } from '@/shared/frame/notifications/toaster'
import type { Config } from '../config'
import { whenTrigger } from '../event-bus'
import type { DataOf, PushName, Pushes, ReplyOf, RequestName } from '../protocol'
import { takePush } from '../pushed'
import { withError } from '../refusal'
import type { MainRoot } from '../root'

type Answers = {
  [N in RequestName]?: ReplyOf<N> | ((data: DataOf<N>) => ReplyOf<N> | Promise<ReplyOf<N>>)
}

export interface TestRootOptions {
  /** The slices under test, in the order of the app. */
  slices: object[]
  /** What the server answers; anything else is refused. May be changed while the test runs. */
  answers?: Answers
  config?: Partial<Config>
  /** Members that other slices would bring. */
  members?: object
  router?: Router
}

/**
 * Creates a real root of real slices; only the socket is simulated. As on a page, requests wait until the
 * server has accepted the session: at once if the test starts with a user, otherwise after the sign-in.
 */
export function testRoot({ slices, answers = {}, config, members = {}, router }: TestRootOptions) {
  const sent: { name: string; data: unknown }[] = []
  /** Every toast as [kind, text]. */
  const toasts: [kind: string, text: unknown][] = []

  interface ScriptedRoot extends MainRoot {
    wsAccepted: (() => void)[]
  }
  const isSignedIn = ({ userObj }: MainRoot) => !userObj || !!Object.keys(userObj).length

  const scriptedSocket = {
    data: () => ({ wsConnected: false, wsComplete: [] as string[], wsAccepted: [] }),
    created(this: ScriptedRoot) {
      const isUnderTest = 'wsAutoReconnect' in this
      this.wsConnected = !isUnderTest && isSignedIn(this)
    },
    methods: {
      wsCompleted(this: { wsComplete: string[] }, name: string) {
        if (!this.wsComplete.includes(name)) this.wsComplete.push(name)
      },
      wsReady(this: { wsComplete: string[] }, name: string) {
        return this.wsComplete.includes(name)
      },
      async wsConnect(this: ScriptedRoot) {
        await null
        if (this.wsConnected || !isSignedIn(this)) return
        this.wsConnected = true
        for (const go of this.wsAccepted.splice(0)) go()
        this.trigger('connected')
      },
      async wsApi(this: ScriptedRoot, name: RequestName, data?: unknown, noReply?: boolean) {
        const copy = data === undefined ? undefined : JSON.parse(JSON.stringify(data))
        if (!this.wsConnected) await new Promise<void>((go) => this.wsAccepted.push(go))
        sent.push({ name, data: copy })
        const answer = answers[name] as unknown
        const reply = await (typeof answer === 'function' ? answer(copy) : answer)
        if (noReply) return undefined
        return reply ? withError(JSON.parse(JSON.stringify(reply))) : { error: `unexpected ${name}` }
      },
      succeeded(reply?: { error?: string }) {
        if (reply && !reply.error) return true
        toasts.push(['response', reply?.error])
        return false
      },
    },
  }

  const app = createApp({
    mixins: [
      {
        beforeCreate(this: { config: object }) {
          this.config = {
            apiHost: 'http://server.test',
            host: 'http://app.test',
            buildInfo: { appType: 'web' },
            ...config,
          }
        },
      },
      whenTrigger,
      scriptedSocket,
      { data: () => members },
      ...slices,
    ],
    render: () => null,
  })
  app.config.globalProperties.$toaster = new Proxy({} as Toaster, {
    get: (_, kind: string) => (text: unknown) => toasts.push([kind, text]),
  })
  if (router) app.use(router)
  const root = app.mount(document.createElement('div')) as unknown as MainRoot

  return {
    root,
    app,
    answers,
    sent,
    toasts,
    /** The data of every request with this name. */
    sentData: <N extends RequestName>(name: N) =>
      sent.filter((request) => request.name === name).map((request) => request.data as DataOf<N>),
    push<E extends PushName>(event: E, data: Pushes[E]) {
      if (!(`on-${event}` in root)) throw new Error(`nobody handles the push ${event}`)
      takePush(root, event, JSON.parse(JSON.stringify(data)))
    },
  }
}
