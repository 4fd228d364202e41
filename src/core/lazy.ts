import type { AsyncComponentLoader, Component } from 'vue'
import type { Router } from 'vue-router'
// eslint-disable-next-line no-restricted-imports
import { defineAsyncComponent, getCurrentInstance, nextTick } from 'vue'
import { wait } from './wait'

/**
 * Loads parts of the client when they are first needed. Loading fails when the connection drops or a new
 * release has removed the old files, so every function here tries again.
 */

type Load<Part> = () => Promise<Part>

/** The pauses between the first attempts, which fail without a message (ms). */
const pauses = [500, 2000]
/** The pause between further attempts, after the first ones have failed (ms). */
const longPause = 10_000

/** How long `soon` waits after the first screen is shown (ms). */
const soonAfter = 5000

let tellUser = () => {}

/** Sets the function that tells the user that a part could not be loaded. */
export function onMissingPart(tell: () => void): void {
  tellUser = tell
}

/** Loads a part in up to three attempts. Does not tell the user about a failure; `loadPart` does. */
export async function loadPatiently<Part>(load: Load<Part>): Promise<Part> {
  for (const pause of pauses)
    try {
      return await load()
    } catch {
      await wait(pause)
    }
  return load()
}

/** Loads a part in up to three attempts. If all fail, tells the user and rejects. */
export async function loadPart<Part>(load: Load<Part>): Promise<Part> {
  try {
    return await loadPatiently(load)
  } catch (failure) {
    tellUser()
    throw failure
  }
}

async function loadAtLast<Part>(load: Load<Part>): Promise<Part> {
  for (;;) {
    await wait(longPause)
    try {
      return await load()
    } catch {
      // The next attempt follows after the pause.
    }
  }
}

/** Loads a background part and retries until it succeeds, without telling the user. */
export const loadInTheEnd = <Part>(load: Load<Part>): Promise<Part> =>
  loadPatiently(load).catch(() => loadAtLast(load))

/**
 * Makes a component that loads when it is first shown. If loading fails, it is closed by `close` or by its
 * listener for "close", so that the user can open it again. Without either, loading is retried until it
 * succeeds.
 */
export function lazy<Shown extends Component>(
  load: AsyncComponentLoader<Shown>,
  close?: () => unknown,
): Shown {
  return defineAsyncComponent(async () => {
    const { vnode } = getCurrentInstance()!
    // Lets the page finish drawing first, because requesting all files of a part takes an old PC some time.
    await wait()
    try {
      return await loadPart(load)
    } catch (failure) {
      const closes = close ?? vnode.props?.onClose
      if (!closes) return loadAtLast(load)
      // The listeners of pickers expect an object.
      await closes({})
      await nextTick()
      throw failure
    }
  })
}

let begin!: () => void
const firstScreen = new Promise<void>((resolve) => (begin = resolve))
/** Called when the first screen is shown, after which `soon` may load. */
export const firstScreenIsThere = (): void => begin()

/**
 * Loads a part in advance when the page is at rest: for parts that must work without a connection or after a
 * new release, and for those that the user types into as soon as they open.
 */
export function soon<Part>(load: Load<Part>): Load<Part> {
  void firstScreen
    .then(() => wait(soonAfter))
    .then(() => loadPatiently(load))
    .catch(() => {})
  return load
}

/** Makes all routes load their screens with `loadPart`. If that fails, the navigation fails, too. */
export function loadScreensPatiently(router: Router): void {
  for (const { components } of router.getRoutes())
    for (const [name, load] of Object.entries(components ?? {}))
      if (typeof load === 'function') components![name] = () => loadPart(load as Load<Component>)
}
