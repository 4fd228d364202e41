import { markRaw } from 'vue'
import { consoleReport } from '../error-reporting'
import { useEventTracer } from '../event-tracer'
import { perRoot } from '../per-root'
import { persist } from '../persist'
import { patchGeneralData, patchUserData } from '../persist-migrations'
import type { Envelope, PushName, ReplyOf, RequestArguments, RequestName } from '../protocol'
import { takePush } from '../pushed'
import type { OwnUser } from '../records/own-user'
import { sorry, withError } from '../refusal'
import { useI18n, useI18nActions } from '../region'
import type { Root } from '../root'
import { rootMixin } from '../root-mixin'
import { logger, lostReply, YarvClient } from '../socket'
import { authOf, channelOptions, replaceWorker } from '../socket/channel'
import { askStatus, statusPatience, takeEarlyStatus } from '../socket/early'
import type { ClosedSocket, Push, SocketState } from '../socket/messages'
import { readStoredSession } from '../stored-session'
import { wait } from '../wait'
import { givingWay } from './sign-in'
import { forgetUnsent } from './unsent'

/** The realtime channel: when it connects, and how the page handles its events. */
export interface ConnectionStore {
  /** None until the root is created. */
  yarv: YarvClient | null
  /** True as soon as the server accepts the session; false at the earliest 5 s after the channel is lost. */
  wsConnected: boolean
  /** Attempts to reconnect since the server last accepted the session. */
  wsConnectionAttempts: number
  /** Whether the client connects again after a loss. */
  wsAutoReconnect: boolean
  /** Only "OK" lets a connection start; "maintenance" makes the app show its notice. */
  serverStatus: string
  /** True for staff, who see no notice about the server. */
  readonly disableServerStatus: boolean
  /** Names of the first loads that are done since signing in. */
  wsComplete: string[]
  wsCompleted(name: string): void
  wsReady(name: string): boolean

  /** Creates a new socket client; with `recreate`, also a new worker. */
  initYarv(recreate?: boolean): void
  /** Connects after `pause` ms; several calls make one attempt. The reason is only logged. */
  wsConnect(reason: string, pause?: number): void
  /** Tries again after growing pauses until the server accepts the session; `base` is the first one (ms). */
  wsReconnect(reason: string, base: number): void
  serverStatusCheck(): Promise<string>
  /** Whether the worker answers; one that does not is replaced. Nothing where there is no worker. */
  workerCheck(): Promise<boolean | undefined>
  /** Sends one request for a session that is not this page's. `patience` is in ms. */
  askAs<N extends RequestName>(
    session: OwnUser,
    patience: number,
    name: N,
    ...args: RequestArguments<N>
  ): Promise<ReplyOf<N> | Envelope<never>>
  /** Ends a session other than this page's on the server. Gives up after 3 s. */
  endSession(session: OwnUser): Promise<void>
  /** Runs each time the server accepts the session, before "connected". */
  preConnect(): void
  handleOnline(): Promise<void>
  handleOffline(): void
}

type Timer = ReturnType<typeof setTimeout>

/** The reason for signing out when the server refuses a session that it has not accepted on this page. */
export const refusedAtStart = 'refused at the start'

/** The reason for signing out a guest whose region changes. */
const regionChanged = 'Region Changed'

/** The reasons for closing the socket with which the server, or another tab, ends the session. */
const signOutReasons = ['AUTH_FAIL', 'AUTH_TIMEOUT', 'LOGOUT', 'MICROSOFT_MISMATCH', 'kick_maintenance']

/** The longest pause between two attempts to connect (ms). */
const longestPause = 120_000

/** How long the page waits before it connects again after the server has closed the connection (ms). */
const afterClose = 1100

/** How long signing in waits for the end of an older session (ms). */
const endPatience = 3000

const trace = (...entry: Parameters<ReturnType<typeof useEventTracer>['trace']>) =>
  useEventTracer().trace(...entry)

const effortsOf = perRoot(() => ({
  /** The next attempt, its time, and the retry that follows if the server does not accept the session. */
  connecting: undefined as Timer | undefined,
  connectsAt: Infinity,
  retrying: undefined as Timer | undefined,
  /** Reports the connection as lost when it runs out. */
  losing: undefined as Timer | undefined,
  checkingStatus: undefined as Timer | undefined,
  /** Settles when the server's status is known or takes too long: connecting in maintenance signs out. */
  statusKnown: undefined as Promise<unknown> | undefined,
  /** The phone app sleeps. */
  isPaused: false,
  workerName: '',
  /** The last session that the server has accepted. */
  accepted: undefined as string | undefined,
  watching: undefined as ReturnType<typeof setInterval> | undefined,
  life: new AbortController(),
}))

const firstPause = (root: Root) => (root.browserFocus && navigator.onLine ? 1000 : 10_000)

/** Connects again after a loss, unless that is switched off or the phone app sleeps. */
function keepTrying(root: Root, reason: string) {
  if (root.wsAutoReconnect && !effortsOf(root).isPaused) root.wsReconnect(reason, firstPause(root))
}

function tryAnew(root: Root, reason: string) {
  root.wsConnectionAttempts = 0
  keepTrying(root, reason)
}

function retryAfter(root: Root, pause: number, retry: () => void) {
  const efforts = effortsOf(root)
  clearTimeout(efforts.retrying)
  efforts.retrying = setTimeout(() => {
    efforts.retrying = undefined
    retry()
  }, pause)
}

/** Replaces the worker if the browser has ended it, for example with the tab that started it. */
async function watchWorker(root: Root) {
  if (!(await root.yarv?.pingCheck())) await root.workerCheck()
}

/** Lets the next attempt to connect wait for the server's status, at most `statusPatience`. */
function askStatusFirst(root: Root) {
  effortsOf(root).statusKnown = Promise.race([root.serverStatusCheck(), wait(statusPatience)])
}

function stopConnecting(root: Root) {
  const efforts = effortsOf(root)
  clearTimeout(efforts.connecting)
  efforts.connectsAt = Infinity
}

async function connect(root: Root) {
  const efforts = effortsOf(root)
  await efforts.statusKnown
  const auth = authOf(root.config, root.userObj, root.$route?.path)
  const { yarv } = root
  const mayConnect = root.serverStatus === 'OK' && !efforts.isPaused && auth && !yarv?.isAccepted
  if (mayConnect) {
    yarv?.connect(auth)
    if (!efforts.retrying) retryAfter(root, firstPause(root), () => keepTrying(root, 'not accepted'))
  }
  // Checked last, so that it does not delay connecting.
  void root.workerCheck()
}

/** Updates `wsConnected`. A loss counts only after 5 s, so that short breaks go unnoticed. */
function followState(root: Root, state: SocketState) {
  const efforts = effortsOf(root)
  if (state === 'CONNECTED' || !root.wsConnected) {
    clearTimeout(efforts.losing)
    efforts.losing = undefined
    root.wsConnected = state === 'CONNECTED'
    return
  }
  efforts.losing ??= setTimeout(() => {
    efforts.losing = undefined
    root.wsConnected = !!root.yarv?.isAccepted
    if (!root.wsConnected) keepTrying(root, 'connection lost')
  }, 5000)
}

function receive(root: Root, push: Push) {
  if (typeof push === 'string') return trace('yarv:onmessage', undefined, { unhandled: true })
  const [event, data] = push
  const isHandled = `on-${event}` in root
  trace(`yarv:onmessage:${event}`, data, isHandled ? {} : { unhandled: true })
  if (isHandled) takePush(root, event as PushName, data as never)
}

function closed(root: Root, { reason, code }: ClosedSocket) {
  trace('yarv:onclose', { reason, code })
  if (signOutReasons.includes(reason)) return void root.postUserLogout(reason)
  if (reason !== 'PAUSE') {
    // Does nothing if the socket has reopened by itself by then.
    if (root.wsAutoReconnect) root.wsConnect(`closed ${code} ${reason}`, afterClose)
    return
  }
  const efforts = effortsOf(root)
  efforts.isPaused = true
  stopConnecting(root)
  clearTimeout(efforts.retrying)
  efforts.retrying = undefined
}

function handleLogin(root: Root) {
  persist.user = root.userObj.user_uid
  patchUserData()
  trace('login-success')
}

function handleLogout() {
  persist.user.off()
  persist.user = null
}

/** Uploads the traces when the page is hidden, because the user may close it without returning. */
function uploadTraces(root: Root) {
  if (!document.hidden || !root.userTrace) return
  trace('visibilitychange', 'hidden')
  void root.sendEventTraces()
}

async function changeRegion(root: Root) {
  // A guest's session is valid in one region only.
  if (root.config.isGuestApp && root.userObj.token) await root.userLogout(regionChanged)
  root.initYarv()
}

export const connection = rootMixin<ConnectionStore>()({
  ofPage: () => ({
    yarv: null,
    wsConnected: false,
    wsConnectionAttempts: 0,
    wsAutoReconnect: true,
    serverStatus: 'OK',
  }),
  ofUser: () => ({ wsComplete: [] }),

  computed: {
    disableServerStatus() {
      return ['ADMIN', 'DEV', 'SALES'].some((auth) => this.userObj.auths?.includes(auth))
    },
  },

  watch: {
    '$route.path': (path: string) => trace('routeChange', path),
  },

  created() {
    patchGeneralData()
    // The page may render before the session is restored, and then reads what is stored for the user.
    persist.user = readStoredSession()?.userObj?.user_uid
    this.when(this, 'no-credentials', () => {
      persist.user = null
      this.yarv?.leave()
    })
    this.when(this, 'login-success', () => handleLogin(this))
    // Signing out deletes unsent work, unless another user signs in here or a guest's region changes.
    this.when(
      this,
      'logout-intent',
      (reason) => [givingWay, regionChanged].includes(reason) || forgetUnsent(),
    )
    this.when(this, 'logout-complete', handleLogout)
    this.when(this, 'resume', () => {
      void useI18nActions(this.config).checkRegion()
      if (effortsOf(this).isPaused) this.wsConnect('resume', 0)
    })
    // Retries soon when the user returns to the page or uses it, because the pauses have grown.
    this.when(this, 'browser-focus', (hasFocus) => hasFocus && tryAnew(this, 'page in view'))
    const { signal } = effortsOf(this).life
    const use = () => this.wsConnectionAttempts > 3 && tryAnew(this, 'page in use')
    for (const sign of ['pointerdown', 'keydown']) window.addEventListener(sign, use, { signal })
    window.addEventListener('online', this.handleOnline, { signal })
    window.addEventListener('offline', this.handleOffline, { signal })
    document.addEventListener('visibilitychange', () => uploadTraces(this), { signal })
    this.initYarv()
    effortsOf(this).watching = setInterval(() => void watchWorker(this), 10_000)
    this.$watch(
      () => useI18n().appRegion.value,
      () => changeRegion(this),
    )
  },

  unmounted() {
    const { life, watching, connecting, retrying, losing, checkingStatus } = effortsOf(this)
    life.abort()
    clearInterval(watching)
    for (const timer of [connecting, retrying, losing, checkingStatus]) clearTimeout(timer)
    this.yarv?.retire()
  },

  methods: {
    initYarv(recreate) {
      const efforts = effortsOf(this)
      this.yarv?.retire()
      followState(this, 'DISCONNECTED')
      if (recreate) replaceWorker(efforts.workerName)
      const options = channelOptions(this.config)
      efforts.workerName = options.workerName
      askStatusFirst(this)

      this.yarv = markRaw(
        new YarvClient({
          ...options,
          session: () => this.userObj.token,
          onmessage: (push) => receive(this, push),
          onstatechange: (state) => {
            trace('yarv:onstatechange', { state })
            followState(this, state)
          },
          onauthenticated: () => {
            trace('yarv:onauthenticated')
            clearTimeout(efforts.retrying)
            efforts.retrying = undefined
            this.wsConnectionAttempts = 0
            efforts.accepted = this.userObj.token
            this.preConnect()
            this.trigger('connected')
          },
          onconnect: () => trace('yarv:onconnect'),
          ondenyauth: () => {
            trace('yarv:ondenyauth')
            const isKnown = efforts.accepted === this.userObj.token
            void this.postUserLogout(isKnown ? '!!WS deny auth' : refusedAtStart)
          },
          onclose: (socket) => closed(this, socket),
        }),
      )
      this.wsConnect('created', 0)
    },

    wsConnect(reason, pause = 100) {
      if (this.serverStatus !== 'OK') return
      logger('connect:', reason)
      const efforts = effortsOf(this)
      efforts.isPaused = false
      const time = Date.now() + pause
      if (time >= efforts.connectsAt) return
      stopConnecting(this)
      efforts.connectsAt = time
      efforts.connecting = setTimeout(() => {
        efforts.connectsAt = Infinity
        void connect(this)
      }, pause)
    },

    wsReconnect(reason, base) {
      if (this.wsConnected || !this.userObj.token) return
      // Asks for the status first, because the server may come back in maintenance.
      askStatusFirst(this)
      this.wsConnect(reason)
      const attempts = ++this.wsConnectionAttempts
      retryAfter(this, Math.min(attempts ** 2 * base, longestPause), () => this.wsReconnect(reason, base))
    },

    async serverStatusCheck() {
      const efforts = effortsOf(this)
      const before = this.serverStatus
      try {
        const { apiHost } = this.config
        const { ok, body } = await (takeEarlyStatus(apiHost) ?? askStatus(apiHost))
        if (!ok && body.error) throw new Error(body.error)
        if (body.status) this.serverStatus = body.status
      } catch (failure) {
        console.warn('The server does not tell its status:', failure)
      }
      clearTimeout(efforts.checkingStatus)
      if (this.serverStatus !== 'OK') {
        efforts.checkingStatus = setTimeout(() => void this.serverStatusCheck(), 60_000)
        // Leaves the worker, because it would reopen a lost connection by itself.
        if (!this.wsConnected) this.yarv?.leave()
      } else if (before !== 'OK') keepTrying(this, 'server is back')
      return this.serverStatus
    },

    async workerCheck() {
      const { yarv, config } = this
      if (!yarv || config.threadType?.startsWith('inline')) return undefined
      if (await yarv.workerCheck()) return true
      if (!yarv.isWorkerMissing) await wait(1000)
      if (await yarv.pingCheck()) return true
      if (yarv === this.yarv) {
        const { user_uid } = this.userObj
        const { appType } = config.buildInfo
        consoleReport('workerCheck failed, reloading app', 'warn', {
          appType,
          timestamp: Date.now(),
          user_uid,
        })
        this.initYarv(true)
      }
      return false
    },

    async askAs(session, patience, name, ...[data]) {
      const auth = authOf(this.config, session, this.$route?.path)
      if (!auth) return { error: sorry }
      // Uses a separate connection, so that its events do not reach this page.
      const client = new YarvClient({ ...channelOptions(this.config), session: () => auth.token })
      const refusal = new Promise<Envelope<never>>((resolve) => {
        client.ondenyauth = () => resolve({ error: 'The session is not valid any more.' })
      })
      client.connect(auth)
      const reply = await Promise.race([client.send(name, data), refusal, wait(patience)])
      client.retire()
      return withError((reply as Envelope<never> | undefined) ?? lostReply())
    },

    async endSession(session) {
      await this.askAs(session, endPatience, 'logout', session.token!)
    },

    preConnect() {
      // Nothing to empty after a release, because each page starts with empty stores.
      this.config.purgeOnInit = false
    },

    async handleOnline() {
      logger('Internet online')
      await useI18nActions(this.config).checkRegion()
      tryAnew(this, 'online')
    },
    handleOffline() {
      logger('Internet offline')
    },

    wsCompleted(name) {
      // Ignores loads that end after the user has signed out.
      if (this.userObj.token && !this.wsComplete.includes(name)) this.wsComplete.push(name)
    },
    wsReady(name) {
      return this.wsComplete.includes(name)
    },
  },
})
