import { randomUUID } from 'node:crypto'
import type { IncomingMessage, ServerResponse } from 'node:http'
import type { Requests } from '../src/core/protocol'
import { sessionUser } from './account/accounts'
import { addFile } from './files/files'
import { guestRoutes } from './guest/guest-sign-in'
import { storeDataUrl } from './files/media'
import { otherSystemsRoutes } from './account/other-systems'
import { signInRoutes } from './account/sign-in'
import type { Handlers, World } from './world'

export interface Call {
  world: World
  handlers: Handlers<Requests>
  /** The status that the server reports. */
  status: string
  /** The parts of the path after that of the route. */
  rest: string[]
  query: URLSearchParams
  // Pages may send anything; each route checks what it needs.
  // eslint-disable-next-line @typescript-eslint/no-explicit-any
  body: any
  /** The signed-in user, by the token in the request. */
  uid?: string
  /** The origin of the page. */
  origin: string
}

interface Answer {
  status?: number
  /** The address of a redirect. */
  location?: string
  /** Sent as JSON, unless it is binary. */
  body?: unknown
  mime?: string
}

type ListHandler = (data: { searchText: string }, me: object) => unknown

/** Handlers by method and path. A path that ends with a slash matches everything below it. */
export type Routes = Record<string, (call: Call) => Answer | Promise<Answer>>

const largestUpload = 25 * 1024 * 1024
const notFound: Answer = { status: 404, body: { error: 'Not found' } }
const signInFirst: Answer = { status: 401, body: { error: 'Please log in.' } }

const picture = ({ world, rest: [uid] }: Call, kind: string): Answer => {
  const stored = world.media.get(`${kind}/${uid}`)
  return stored ? { body: stored.bytes, mime: stored.mime } : notFound
}

const sounds = ['Chime', 'Bell', 'Drop'].map((label) => ({
  id: label.toLowerCase(),
  label,
  duration: '1s',
  path: `/static/sounds/${label.toLowerCase()}.wav`,
  android_channel_id: label.toLowerCase(),
  android_sound: `${label.toLowerCase()}.wav`,
}))

const routes: Routes = {
  ...signInRoutes,
  ...otherSystemsRoutes,
  ...guestRoutes,

  'GET /api/status': ({ status }) => ({ body: { status } }),
  'GET /api/app-versions': () => {
    const version = { version: '1.0.0', versions: ['1.0.0'], mandatory: false }
    return { body: { ios: version, android: version } }
  },
  'GET /api/notification-sounds': () => ({
    body: [...sounds, { id: 'no_sound', label: 'No sound', duration: '', path: '' }],
  }),

  /** The lists of choices, with the same answers as over the socket, also for users who are not signed in. */
  'GET /api/lists/': async ({ handlers, rest: [list = ''], query }) => {
    if (!list.startsWith('find-')) return notFound
    const find = (handlers as unknown as Record<string, ListHandler | undefined>)[list]
    return find ? { body: await find({ searchText: query.get('search') ?? '' }, {}) } : notFound
  },

  'GET /api/url-preview': ({ uid, query }) => {
    const url = query.get('url') ?? ''
    if (!uid) return signInFirst
    if (!URL.canParse(url)) return { status: 400, body: { error: 'Not an address' } }
    const { host } = new URL(url)
    return { body: { key: url, url, title: host, description: `What ${host} says about itself.` } }
  },

  'POST /api/upload': ({ world, uid, body }) => {
    if (!uid) return signInFirst
    const file_uid = randomUUID()
    const { bucket, name, mime, dataURI } = body
    const stored = storeDataUrl(world, `media/${file_uid}`, dataURI)
    if (!stored) return { status: 400, body: { error: 'The file is empty.' } }
    const file = { file_uid, bucket, name, mime: mime || stored.mime, user_uid: uid }
    return { body: { data: addFile(world, file) } }
  },
  'GET /store/media/': ({ world, uid, rest: [, file_uid] }) => {
    if (!uid) return signInFirst
    const stored = world.media.get(`media/${file_uid}`)
    return stored ? { body: stored.bytes, mime: stored.mime } : notFound
  },
  'GET /store/user_profile/': (call) => picture(call, 'user_profile'),
  'GET /store/group_image/': (call) => picture(call, 'group_image'),
  'GET /store/team_image/': (call) => picture(call, 'team_image'),
  'GET /store/org_image/': (call) => picture(call, 'org_image'),

  'POST /api/debug': ({ world, body }) => {
    world.tell(`Error report: ${body.message}\n${body.stack ?? ''}`)
    return { body: {} }
  },
  'POST /api/event-traces': () => ({ body: {} }),
}

/**
 * Gives the whole body, or nothing if it is too large. Reads to the end in any case, so that the browser gets
 * the answer.
 */
async function readBody(request: IncomingMessage): Promise<string | undefined> {
  const chunks: Buffer[] = []
  let size = 0
  for await (const chunk of request as AsyncIterable<Buffer>) {
    size += chunk.length
    if (size <= largestUpload) chunks.push(chunk)
  }
  return size > largestUpload ? undefined : Buffer.concat(chunks).toString()
}

function findRoute(routes: Routes, asked: string) {
  if (routes[asked]) return { route: routes[asked], rest: [] }
  const key = Object.keys(routes).find((known) => known.endsWith('/') && asked.startsWith(known))
  return key && { route: routes[key]!, rest: asked.slice(key.length).split('/').map(decodeURIComponent) }
}

const crossOrigin = {
  'access-control-allow-origin': '*',
  'access-control-allow-headers': 'content-type, x-auth-token',
  'access-control-max-age': '600',
  // Prevents the browser's cache from giving one user's files to the next.
  vary: 'x-auth-token',
}

type State = Pick<Call, 'world' | 'handlers' | 'status'>

async function answer(routes: Routes, request: IncomingMessage, state: State): Promise<Answer> {
  const text = await readBody(request)
  if (text === undefined) return { status: 413, body: { error: 'File Too Large' } }
  const { pathname, searchParams } = new URL(request.url ?? '/', 'http://sandbox')
  const found = findRoute(routes, `${request.method} ${pathname}`)
  if (!found) return notFound
  return found.route({
    ...state,
    rest: found.rest,
    query: searchParams,
    body: text ? JSON.parse(text) : {},
    uid: sessionUser(state.world, request.headers['x-auth-token']),
    origin: request.headers.origin ?? 'http://localhost:6001',
  })
}

/** Answers an HTTP request. `extra` holds the routes that the running server adds. */
export async function answerHttp(
  request: IncomingMessage,
  response: ServerResponse,
  state: State,
  extra: Routes,
): Promise<void> {
  if (request.method === 'OPTIONS') return void response.writeHead(204, crossOrigin).end()
  const {
    status = 200,
    location,
    body,
    mime,
  } = await answer({ ...routes, ...extra }, request, state).catch((failure): Answer => {
    console.error(`${request.method} ${request.url} failed:`, failure)
    return { status: 500, body: { error: 'Something went wrong.' } }
  })
  response
    .writeHead(status, {
      ...crossOrigin,
      'content-type': mime ?? 'application/json',
      ...(location && { location }),
    })
    .end(mime ? body : JSON.stringify(body))
}
