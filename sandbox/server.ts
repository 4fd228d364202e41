/*
 * Serves websocket pages, HTTP requests and video rooms on one port, with switches that make it
 * misbehave. A page must first send `_auth`; its later frames go through `handleFrame` and
 * `handleRequest`, where a rule or a seeded mishap may interfere, to the handler of that name. The
 * world and its handlers are built together at first use and dropped together by `reset`. Code
 * here therefore calls `hospital()` each time instead of keeping a world. Rules, status and outage
 * live outside it and last until `clear`.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout as pause } from 'node:timers/promises'
import type { RawData } from 'ws'
import { WebSocketServer } from 'ws'
import type { Requests } from '../src/core/protocol'
import { sessionUser } from './account/accounts'
import { Awkwardness } from './awkward'
import { createWorld } from './create-world'
import type { Faults } from './faults'
import { Rules } from './faults'
import { allHandlers } from './handlers'
import type { Routes } from './http'
import { answerHttp } from './http'
import { Mishaps } from './mishaps'
import type { Page } from './pages'
import { Pages } from './pages'
import { VideoRooms } from './calls/video-rooms'
import type { Asker, Handlers, Surroundings, World } from './world'

export interface SandboxOptions {
  /** 0 takes any free port; the default is the port of the region. */
  port?: number
  /** Prints nothing to the terminal. */
  quiet?: boolean
  /** The time at which the server's clock starts (epoch ms); the default is now. */
  startsAt?: number
  /** The default is "AU". Each region has a server of its own. */
  region?: 'AU' | 'US'
  /**
   * The seed for irregular behaviour and faults, see `awkward.ts` and `mishaps.ts`. Without it there are
   * none.
   */
  awkward?: number
}

export interface Sandbox {
  /**
   * The port actually in use, also when 0 was asked for.
   */
  port: number
  /**
   * Becomes another object after `faults.reset`, so read it afresh instead of storing it.
   */
  readonly world: World
  /** The number of open sockets. */
  readonly connections: number
  /**
   * The same switches that HTTP offers as POST /sandbox/ followed by the name.
   */
  faults: Faults
  /** Called for every request and every attempt to authenticate ("_auth"). */
  onRequest?: (name: string, data: unknown, me: Asker) => void
  close(): Promise<void>
}

/** The ports on which pages expect the server of their region. */
const regionPorts = { AU: 6021, US: 7021 }

type Answer = (data: unknown, me: Asker) => unknown
/**
 * Without a `replyId` the request is still carried out, but no reply is sent.
 */
type Frame = [name: string, data: unknown, replyId: string | null]

/** Starts the stand-in server: the real server's websocket and HTTP interface, with data in memory. */
export async function startSandbox({
  port,
  quiet,
  startsAt,
  region = 'AU',
  awkward,
}: SandboxOptions = {}): Promise<Sandbox> {
  // An offset and not a fixed time, so the clock runs on: a start one hour ahead adds 3,600,000 ms
  // to every reading.
  const ahead = startsAt === undefined ? 0 : startsAt - Date.now()
  const awkwardness = awkward === undefined ? undefined : new Awkwardness(awkward)
  const mishaps = awkward === undefined ? undefined : new Mishaps(awkward)
  const pages = new Pages(awkwardness)
  const rules = new Rules()
  let status = 'OK'
  let isOut = false
  let outage: ReturnType<typeof setTimeout> | undefined

  const surroundings: Surroundings = {
    push: (to, event, data) => pages.push(to, event, data),
    endSessions(tokens) {
      for (const token of tokens) {
        const session = hospital().world.sessions.get(token)
        if (session) session.ended = true
      }
      // Comes after the sessions are marked as ended, so a page that reconnects at once finds its
      // token refused.
      pages.endSessions(tokens)
    },
    now: () => Date.now() + ahead,
    region,
    skippedIds: awkwardness?.skippedIds,
    tell: (line) => quiet || console.log(line),
  }
  let built: { world: World; handlers: Handlers<Requests> } | undefined
  /** Gives the data and its handlers, which are created at the first call. */
  const hospital = () => {
    // `built` is still unset while `createWorld` runs, so filling the world must not end sessions:
    // that would call this function again and start a second world.
    if (built) return built
    const world = createWorld(surroundings)
    return (built = { world, handlers: allHandlers(world) })
  }

  async function answer(name: string, data: unknown, me: Asker): Promise<unknown> {
    const { handlers } = hospital()
    // Checks own properties only, or a name such as "toString" would find an inherited function.
    const handler = Object.hasOwn(handlers, name) && (handlers as Record<string, unknown>)[name]
    if (!handler) return { error: `Unknown request ${name}` }
    try {
      // `null` from JSON becomes `undefined`, so that default parameters apply. The `await` inside
      // `try` also catches handlers that fail later.
      return (await (handler as Answer)(data ?? undefined, me)) ?? {}
    } catch (failure) {
      console.error(`${name} failed:`, failure)
      return { error: 'Something went wrong.' }
    }
  }

  async function handleRequest(page: Page, me: Asker, [name, data, replyId]: Frame) {
    sandbox.onRequest?.(name, data, me)
    const rule = rules.take(name)
    const isPlanned = Object.keys(rule).length > 0
    // A request with a rule is spared the random mishaps, so a test gets exactly what it planned.
    const isCut = mishaps?.breaksLine(me.token, name) && !isPlanned
    const isRefused = !isPlanned && mishaps?.refuses(me.token, name, data)
    const { lose, delay, error = isRefused && 'One moment, please.' } = rule
    // A lost request never reaches its handler and changes nothing, whereas with a lost reply the
    // change is made and only the answer is missing.
    if (lose === 'request') return
    const reply = error ? { error } : await answer(name, data, me)
    // Serialised before the pause, so a late reply shows the data as it was when the request was
    // answered.
    const frame = JSON.stringify([replyId, awkwardness?.reshape(reply) ?? reply])
    // A rule with a delay of 0 also overrides the random delay, because `??` passes on only null
    // and undefined.
    const wait = delay ?? awkwardness?.delay()
    if (wait) await pause(wait)
    // The handler has already run, so the page loses its connection without learning that the
    // change was made.
    if (isCut) return page.socket.terminate()
    if (replyId && lose !== 'reply') pages.write(page, frame)
    // Stands after the write, so that the reply to a logout goes out before its session ends.
    if (name === 'logout' && !error) surroundings.endSessions([me.token])
  }

  function handleFrame(page: Page, text: RawData) {
    const [name, data, replyId] = JSON.parse(String(text)) as Frame
    // Any frame counts as a sign of life, also `_pong` and those of a silenced page.
    page.alive = true
    if (page.silent || name === '_pong') return
    if (name === '_auth') {
      const { username, token } = data as { username: string; token: string }
      sandbox.onRequest?.(name, data, { uid: username, token })
      const uid = sessionUser(hospital().world, token)
      // A valid token is not enough: it must belong to the user named. Until a page is accepted,
      // its other frames are dropped without a reply.
      if (uid && uid === username) pages.accept(page, { uid, token })
      else page.socket.close(1000, 'AUTH_FAIL')
    } else if (page.me) void handleRequest(page, page.me, [name, data, replyId])
  }

  const faults: Faults = {
    drop: ({ code, reason } = {}) => pages.closeAll(code, reason),
    outage({ ms }) {
      // Set before the pages are closed, so those that reconnect immediately are turned away.
      isOut = true
      pages.closeAll(1006)
      videoRooms.closeAll()
      // A new outage replaces the end of the last: 5000 ms followed at once by 1000 ms lasts about
      // 1000 ms.
      clearTimeout(outage)
      outage = setTimeout(() => (isOut = false), ms)
    },
    silence: () => pages.silence(),
    rule: (rule) => rules.add(rule),
    clear() {
      rules.clear()
      clearTimeout(outage)
      isOut = false
      status = 'OK'
    },
    status: (how) => void (status = how.status),
    act({ as, requests }) {
      const me = { uid: as, token: '' }
      // Goes straight to the handlers, past rules, mishaps and `onRequest`. The requests run side
      // by side, but the results keep their order.
      return Promise.all(requests.map(([name, data]) => answer(name, data, me)))
    },
    push({ to = [...hospital().world.people.keys()], pushes }) {
      for (const [event, data] of pushes) pages.pushExactly(to, event, data as never)
    },
    reset() {
      awkwardness?.restart()
      mishaps?.restart()
      // The next call of `hospital` builds a new world. The pages are closed after this, so they
      // come back to the new data.
      built = undefined
      pages.forgetPushes()
      pages.closeAll(1006)
    },
  }

  const switches: Routes = {
    'POST /sandbox/': async ({ rest: [name = ''], body }) => {
      if (!Object.hasOwn(faults, name)) return { status: 404, body: { error: `No switch ${name}` } }
      const result = await faults[name as keyof Faults](body)
      return { body: { data: result ?? null } }
    },
  }

  const server = createServer((request, response) => {
    // The switches still answer during an outage; otherwise `clear` could not end it over HTTP.
    if (isOut && !request.url?.startsWith('/sandbox/')) return void request.socket.destroy()
    void answerHttp(request, response, { ...hospital(), status }, switches)
  })
  // `noServer` leaves the upgrade to the listener below, since video rooms and pages share one
  // port.
  const sockets = new WebSocketServer({ noServer: true })
  const videoRooms = new VideoRooms(() => hospital().world)
  server.on('upgrade', (request, socket, head) => {
    if (!isOut && videoRooms.admit(request, socket, head)) return
    if (isOut || !['/ws', '/iws'].includes(request.url ?? '')) return void socket.destroy()
    sockets.handleUpgrade(request, socket, head, (opened) => {
      const page = pages.add(opened)
      opened.on('message', (text) => {
        try {
          // Only errors thrown by `handleFrame` itself end up here, such as broken JSON; `answer`
          // deals with failing handlers. Code 1007 stands for invalid data.
          handleFrame(page, text)
        } catch (failure) {
          console.error('A page sent what no server understands:', failure)
          opened.close(1007)
        }
      })
      // Node throws an "error" event that has no listener, which would end the whole process.
      opened.on('error', () => opened.terminate())
    })
  })
  await new Promise<void>((resolve, reject) =>
    server.once('error', reject).listen(port ?? regionPorts[region], resolve),
  )

  const sandbox: Sandbox = {
    port: (server.address() as AddressInfo).port,
    get world() {
      return hospital().world
    },
    get connections() {
      return pages.size
    },
    faults,
    async close() {
      // A pending timer would keep the process running until the outage was over.
      clearTimeout(outage)
      pages.stop()
      videoRooms.closeAll()
      // `server.close` calls back only when no connection is left, so open ones are cut first.
      server.closeAllConnections()
      await new Promise((resolve) => server.close(resolve))
    },
  }
  return sandbox
}
