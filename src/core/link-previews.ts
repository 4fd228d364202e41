import { promisifyRequest } from 'idb-keyval'
import { perUser, userAt } from './per-root'
import type { Root } from './root'

/** The preview of a web page that a message links to. */
export interface Preview {
  /** The address in the message. */
  key: string
  /** The address that the card opens. */
  url: string
  title?: string
  description?: string
  image?: string
  icon?: string
}

const day = 86_400_000
const memorySize = 30
const memoryOf = perUser(() => new Map<string, Preview>())
let nextExpiryCheck = 0

const isWebAddress = (address: unknown): address is string =>
  typeof address === 'string' && /^https?:\/\//i.test(address)

/** Gives the external addresses that the markup links to, each once. Runs no scripts and loads nothing. */
export function linkedPages(markup: string, host: string): string[] {
  const anchors = new DOMParser().parseFromString(markup, 'text/html').querySelectorAll('a[href]')
  const addresses = [...anchors].map((anchor) => anchor.getAttribute('href')!)
  return [...new Set(addresses)].filter((address) => isWebAddress(address) && !address.startsWith(host))
}

export const rememberedPreview = (root: Root, key: string) => memoryOf(root).get(key)

function remember(root: Root, preview: Preview) {
  const memory = memoryOf(root)
  if (memory.size === memorySize) memory.delete(memory.keys().next().value!)
  memory.set(preview.key, preview)
  return preview
}

async function inDatabase<T>(work: (store: IDBObjectStore) => Promise<T>): Promise<T | undefined> {
  try {
    const opening = indexedDB.open('linkPreview', 1)
    opening.onupgradeneeded = () =>
      opening.result.createObjectStore('previews').createIndex('expires', 'expires')
    const database = await promisifyRequest(opening)
    try {
      return await work(database.transaction('previews', 'readwrite').objectStore('previews'))
    } finally {
      database.close()
    }
  } catch (failure) {
    console.warn('Stored link previews cannot be reached:', failure)
    return undefined
  }
}

/** Deletes all stored previews, because the next user of the browser must not see them. */
export const forgetPreviews = () => inDatabase((store) => promisifyRequest(store.clear()))

async function removeExpired(store: IDBObjectStore) {
  const keys = await promisifyRequest(store.index('expires').getAllKeys(IDBKeyRange.upperBound(Date.now())))
  for (const key of keys) store.delete(key)
}

function readStored(key: string) {
  return inDatabase<Preview | undefined>(async (store) => {
    if (Date.now() > nextExpiryCheck) {
      nextExpiryCheck = Date.now() + day / 4
      await removeExpired(store)
    }
    return promisifyRequest(store.get(key))
  })
}

/** Reads the preview from the server's answer and drops addresses that are not web addresses. */
function readAnswer(key: string, answer: unknown): Preview | undefined {
  const { error, url, title, description, image, icon } = (answer ?? {}) as Partial<Preview> & {
    error?: unknown
  }
  if (error || !(title || description || image)) return undefined
  const address = (given?: string) => (isWebAddress(given) ? given : undefined)
  return { key, url: address(url) ?? key, title, description, image: address(image), icon: address(icon) }
}

/** Gives a preview from memory or the browser's database, otherwise from the server. */
export async function findPreview(root: Root, key: string): Promise<Preview | undefined> {
  const user = userAt(root)
  const known = rememberedPreview(root, key) ?? (await readStored(key))
  if (known) return remember(root, known)
  const answer = await root.urlPreview(key).catch(() => undefined)
  if (user !== userAt(root)) return undefined
  const preview = readAnswer(key, answer)
  if (!preview) {
    console.warn('A link has no preview')
    return undefined
  }
  void inDatabase((store) => promisifyRequest(store.put({ ...preview, expires: Date.now() + day }, key)))
  return remember(root, preview)
}
