import { createStore, get, set } from 'idb-keyval'

/** What the worker knows about the pages. It is stored, because browsers stop an idle worker. */
interface ClientState {
  /** The window that runs as the installed app. */
  preferredClientId: string | null
  currentUserUid: string | null
  /** The number of notifications shown since a page last had the focus. */
  numUnreadPushs: number
  numUnreads: number
}

type Key = keyof ClientState

const memory: ClientState = {
  preferredClientId: null,
  currentUserUid: null,
  numUnreadPushs: 0,
  numUnreads: 0,
}
const initial = { ...memory }

const store = createStore('SWDB', 'clientState')

export async function read<K extends Key>(key: K): Promise<ClientState[K]> {
  try {
    return (await get<ClientState[K]>(key, store)) ?? initial[key]
  } catch (error) {
    console.error(`"${key}" could not be read`, error)
    return memory[key]
  }
}

export async function write<K extends Key>(key: K, value: ClientState[K]): Promise<void> {
  memory[key] = value
  try {
    await set(key, value, store)
  } catch (error) {
    console.error(`"${key}" could not be stored`, error)
  }
}

let latest: Promise<unknown> = Promise.resolve()

/** Runs tasks one after the other, so that messages which arrive together are all counted. */
export function inOrder<T>(work: () => Promise<T>): Promise<T> {
  const done = latest.then(work)
  latest = done.catch(() => {})
  return done
}
