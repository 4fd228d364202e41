import type { AsyncComponentLoader, Component } from 'vue'
import type { Router } from 'vue-router'
// eslint-disable-next-line no-restricted-imports
import { defineAsyncComponent, getCurrentInstance, nextTick } from 'vue'
import { wait } from './wait'

/**
 * Parts of the client that load when they are first needed. Lines drop, and a new release takes the old files away:
 * nothing is left that waits for a part which never comes.
 */

type Load<Part> = () => Promise<Part>

/** Milliseconds between the tries that nobody hears of. */
const pauses = [500, 2000]
/** And between those after the user was told, for what belongs to the page. */
const longPause = 10_000

/** The first screen has as long for itself. */
const soonAfter = 5000

let tellUser = () => {}

/** Says how the user hears that a part could not be loaded. */
export function onMissingPart(tell: () => void): void {
  tellUser = tell
}

/** Tries again. For what the page can do without; who needs it takes `loadPart`. */
export async function loadPatiently<Part>(load: Load<Part>): Promise<Part> {
  for (const pause of pauses)
    try {
      return await load()
    } catch {
      await wait(pause)
    }
  return load()
}

/** Tries again, and tells the user when that does not help. Then it fails, and the next call begins anew. */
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
      // There is always a next time.
    }
  }
}

/** Tries until it is there. For what must not be missing for as long as the page lives, though nobody has asked for it. */
export const loadInTheEnd = <Part>(load: Load<Part>): Promise<Part> =>
  loadPatiently(load).catch(() => loadAtLast(load))

/**
 * A component that loads when it is first shown. What can be closed counts as closed when it could not be loaded, so
 * that the next press tries again: `close` does so, or the listener for "close". Everything else is tried for until it is there.
 */
export function lazy<Shown extends Component>(
  load: AsyncComponentLoader<Shown>,
  close?: () => unknown,
): Shown {
  return defineAsyncComponent(async () => {
    const { vnode } = getCurrentInstance()!
    // Asking for all files of a part takes an old PC a while: what is being drawn comes first.
    await wait()
    try {
      return await loadPart(load)
    } catch (failure) {
      const closes = close ?? vnode.props?.onClose
      if (!closes) return loadAtLast(load)
      // Pickers say how they were closed.
      await closes({})
      await nextTick()
      throw failure
    }
  })
}

let begin!: () => void
const firstScreen = new Promise<void>((resolve) => (begin = resolve))
/** The first screen is there: what is wanted soon may follow. */
export const firstScreenIsThere = (): void => begin()

/**
 * For what must work also when the line, or the files of this release, are gone, and for what somebody types into as
 * soon as they have asked for it: loads it when the page is at rest.
 */
export function soon<Part>(load: Load<Part>): Load<Part> {
  void firstScreen
    .then(() => wait(soonAfter))
    .then(() => loadPatiently(load))
    .catch(() => {})
  return load
}

/** Screens load with their routes. What is missing ends the navigation, and the next press tries again. */
export function loadScreensPatiently(router: Router): void {
  for (const { components } of router.getRoutes())
    for (const [name, load] of Object.entries(components ?? {}))
      if (typeof load === 'function') components![name] = () => loadPart(load as Load<Component>)
}
