import { get, set } from 'idb-keyval'
import { asDataUrl } from '@/core/data-url'
import { fetchKept } from '@/core/fetch-kept'
import { safeAddress } from '@/core/file-address'

/**
 * Pictures of users, groups, teams and organisations: loaded once per page, and generated if there is none.
 */
export type PictureType = 'user_profile' | 'group_image' | 'team_image' | 'org_image'

async function fetchBlob(url: string, cache: RequestCache = 'default'): Promise<Blob> {
  const answer = await fetchKept(url, { cache, refusedFrom: 500 })
  if (!answer.ok || answer.status === 204) throw new Error(`${answer.status}: ${answer.statusText}`)
  return answer.blob()
}

export const blobUriFromUrl = async (url: string, cache?: RequestCache): Promise<string> =>
  safeAddress(await fetchBlob(url, cache))

const knownBlobs = new Map<string, string>()
const urlQue = new Map<string, Promise<string>>()

/** Gives a picture as an object URL. Callers that ask for the same one share one request. */
export function getImg(url: string, cache?: RequestCache): Promise<string> {
  const known = knownBlobs.get(url)
  if (known) return Promise.resolve(known)
  let request = urlQue.get(url)
  if (!request) {
    request = blobUriFromUrl(url, cache)
      .then((picture) => {
        knownBlobs.set(url, picture)
        return picture
      })
      .finally(() => urlQue.delete(url))
    urlQue.set(url, request)
  }
  return request
}

interface PictureHandlers {
  /** Called up to three times: with the picture from memory, the stored copy, and the one from the server. */
  onload(picture: string, uid: string): void
  onerror?(error: unknown): void
}

interface CachedPicture {
  blobUri?: string
  waitingForStored: { uid: string; handlers: PictureHandlers }[]
  waitingForServer: { uid: string; handlers: PictureHandlers }[]
  storedTimer?: ReturnType<typeof setTimeout>
  serverTimer?: ReturnType<typeof setTimeout>
}

const urlCache = new Map<string, CachedPicture>()

/** Loads a picture from the copy in the browser's storage, then from the server. */
export function loadImg(
  type: PictureType,
  uid: string,
  hash: string | null | undefined,
  handlers: PictureHandlers,
  host = '',
): void {
  const key = `avatarCache:${uid}:${hash ?? ''}`
  const url = `${host}/store/${type}/${uid}${hash ? `?${hash}` : ''}`
  let entry = urlCache.get(key)
  if (!entry) urlCache.set(key, (entry = { waitingForStored: [], waitingForServer: [] }))
  const cached = entry

  if (cached.blobUri) handlers.onload(cached.blobUri, uid)
  cached.waitingForStored.push({ uid, handlers })
  cached.waitingForServer.push({ uid, handlers })

  const deliver = async (blob: Blob, waiting: CachedPicture['waitingForServer']) => {
    const picture = (cached.blobUri = await safeAddress(blob))
    for (const caller of waiting.splice(0)) caller.handlers.onload(picture, caller.uid)
  }

  clearTimeout(cached.storedTimer)
  cached.storedTimer = setTimeout(async () => {
    try {
      const stored = await get<string>(key)
      if (stored) await deliver(await fetchBlob(stored), cached.waitingForStored)
      else cached.waitingForStored = []
    } catch (error) {
      console.error(error)
    }
  }, 50)

  clearTimeout(cached.serverTimer)
  cached.serverTimer = setTimeout(async () => {
    try {
      const answer = await fetchKept(url, { refusedFrom: 500 })
      if (answer.status === 200) {
        const blob = await answer.blob()
        await deliver(blob, cached.waitingForServer)
        await set(key, await asDataUrl(blob))
      } else {
        const refusal = new Error(`${answer.status}: ${answer.statusText}`)
        for (const caller of cached.waitingForServer.splice(0)) caller.handlers.onerror?.(refusal)
      }
    } catch (error) {
      console.warn('A picture could not be loaded', error)
      for (const caller of cached.waitingForServer) caller.handlers.onerror?.(error)
    }
  }, 500)
}

/** Derives a colour from a text; the same text always gives the same colour. */
export function str2Color(text: string): string {
  let hash = 0n
  for (let i = 0; i < text.length; i++) {
    const shifted = BigInt.asIntN(32, BigInt.asIntN(32, hash) << 5n)
    hash = BigInt(text.charCodeAt(i)) + shifted - hash
  }
  const bits = Number(BigInt.asUintN(32, hash))
  return `#${[0, 8, 16].map((shift) => ((bits >> shift) & 0xff).toString(16).padStart(2, '0')).join('')}`
}

/** Figures cut out of a gradient square of 200 by 200. */
const figures: Record<string, { gradient: string; shape: string }> = {
  user: {
    gradient: 'gradientUnits="userSpaceOnUse" x1="99.178" y1="5.6667" x2="99.178" y2="196.68"',
    shape: 'M100 46a32 32 0 1 1 0 64a32 32 0 1 1 0-64zM36 172c4-32 30-50 64-50s60 18 64 50z',
  },
  group: {
    gradient: 'x1="0%" y1="0%" x2="102%" y2="101%"',
    shape:
      'M64 66a22 22 0 1 1 0 44a22 22 0 1 1 0-44zM136 66a22 22 0 1 1 0 44a22 22 0 1 1 0-44zM100 78a24 24 0 1 1 0 48a24 24 0 1 1 0-48zM56 158c3-20 21-30 44-30s41 10 44 30zM24 138c3-15 14-23 34-24c2 8 7 14 14 18c-10 4-18 10-22 20H27zM176 138c-3-15-14-23-34-24c-2 8-7 14-14 18c10 4 18 10 22 20h23z',
  },
  org: {
    gradient: 'x1="50%" y1="4.696532%" x2="50%" y2="100%"',
    shape:
      'M48 152V74l52-26v104H90v-22H74v22zM64 84v12h12V84zM64 106v12h12v-12zM108 78l44 18v56h-44zM120 104v12h12v-12zM120 126v12h12v-12z',
  },
  team: {
    gradient: 'x1="50%" y1="4.696532%" x2="50%" y2="100%"',
    shape:
      'M100 36l54 20v44c0 34-22 54-54 66c-32-12-54-32-54-66V56zM100 50L58 65v35c0 26 16 42 42 53c26-11 42-27 42-53V65zM108 66l-32 42h20l-6 30l34-44h-21z',
  },
}

const svg = (width: number, height: number, content: string) =>
  `data:image/svg+xml;utf8,${`<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 ${width} ${height}" width="${width}" height="${height}">${content}</svg>`.replaceAll('#', '%23')}`

const noUid = '00000000-0000-0000-0000-000000000000'

/** The same uid always gets the same two colours. */
export const colorsOf = (uid?: string | null): [from: string, to: string] => [
  str2Color((uid || noUid).slice(0, 18)),
  str2Color((uid || noUid).slice(19)),
]

/** Generates the picture of a user, group, team or organisation that has none. */
export function colorGrad(type: PictureType | 'blank', uid?: string | null, colors?: string[]): string {
  const figure = figures[type.split('_')[0]!]
  if (!figure) return svg(200, 200, '')
  const [from, to] = colors?.length === 2 && colors[0] ? colors : colorsOf(uid)
  return svg(
    200,
    200,
    `<defs><linearGradient id="g" ${figure.gradient}><stop offset="0" stop-color="${from}"/><stop offset="1" stop-color="${to}"/></linearGradient></defs>` +
      `<path fill="url(#g)" fill-rule="evenodd" d="M0 0h200v200H0z${figure.shape}"/>`,
  )
}

/**
 * Gives only the white figure of a generated picture. Lists draw the colours behind it, so that all rows
 * share one image.
 */
export const whiteFigure = (type: PictureType): string =>
  svg(200, 200, `<path fill="#fff" fill-rule="evenodd" d="${figures[type.split('_')[0]!]!.shape}"/>`)

export const colorGradBlob = (...of: Parameters<typeof colorGrad>): Promise<string> =>
  blobUriFromUrl(colorGrad(...of))

/** A light grey box, shown while a picture loads. */
export const placeholderGen = (width = 200, height = 200, fill = '#F9F9F9'): string =>
  svg(width, height, `<rect width="${width}" height="${height}" fill="${fill}"/>`)
