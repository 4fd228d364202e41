import type { ShallowRef } from 'vue'
import { onBeforeUnmount, onMounted, shallowReactive } from 'vue'
import type { BuildInfo } from '@/core/build-info'
import { prefersReducedMotion } from './reduced-motion'
import { useReadPlace, useScrollAnchor } from './scroll-anchor'

/**
 * The target of a scroll: an edge, an element in the box, or a position; null changes the lock only.
 * "beside-end" keeps the position, but moves off the very end of a chat, where the box would follow new
 * messages.
 */
export type ScrollTarget = 'top' | 'bottom' | 'beside-end' | Element | number | null | undefined

export interface ScrollBoxOptions {
  /** Holds the box still until the next call without it. */
  lock?: boolean
  /** Waits until the content has been quiet for this many milliseconds (true: one). */
  wait?: number | boolean
  /** Anything but "smooth", the default, jumps. */
  behavior?: ScrollBehavior
  /** Space above an element (px). */
  topOffset?: number
  left?: number
}

export interface ScrollBoxUpdate {
  /** "scroll", "resize", "mutation", 0 or what the caller of `updateData` gave. */
  type: string | 0
  srcEvent?: unknown
  target: { scrollTop: number; scrollLeft: number }
}

export interface ScrollBoxState {
  /** 0 at the top; in a chat 0 at the bottom, and negative above it. */
  scrollTop: number
  scrollHeight: number
  /** How far the box can scroll. */
  scrollTotal: number
  /** The browser's scroll positions of "top" and "bottom". */
  scrollStart: number
  scrollEnd: number
  scrollRect: DOMRect | undefined
  atTop: boolean | undefined
  atBottom: boolean | undefined
  lockScroll: boolean
}

/** What the parent of a scroll box can use through a template ref. */
export interface ScrollBoxHandle extends Readonly<ScrollBoxState> {
  scrollTo(target?: ScrollTarget, options?: ScrollBoxOptions): void
  scrollToBottom(): void
  /** Reads the position again and, unless the type is "scroll", the layout. */
  updateData(event?: { type: string }): void
  /** Runs the callback once, after `delay` (20 ms by default) without an update. */
  onUpdateDataFinal(callback: () => void, delay?: number | boolean): void
}

/** A position just beside the end of a chat, where the box does not follow new messages. */
export const besideEnd = ({ iOS }: BuildInfo): number => (iOS ? 2 : -2)

/** The longest wait for content that never changes (ms). */
const unchangedDelay = 100

const measuringKinds: (string | 0)[] = ['resize', 'mutation', 0]

export function useScrollBox(
  scroller: Readonly<ShallowRef<HTMLElement | null>>,
  {
    isChat,
    isFlipped,
    updated,
  }: {
    /** The content grows upwards from the bottom. */
    isChat: boolean
    /** The chat's scroller is turned upside down, since iOS counts from the top only. */
    isFlipped: boolean
    updated(update: ScrollBoxUpdate): void
  },
) {
  const state = shallowReactive<ScrollBoxState>({
    scrollTop: 0,
    scrollHeight: 0,
    scrollTotal: 0,
    scrollStart: 0,
    scrollEnd: 0,
    scrollRect: undefined,
    atTop: undefined,
    atBottom: undefined,
    lockScroll: false,
  })
  const sign = isFlipped ? -1 : 1

  let quiet: { callback: () => void; delay: number } | undefined
  let quietTimer: ReturnType<typeof setTimeout> | undefined

  function awaitQuiet(delay: number) {
    clearTimeout(quietTimer)
    quietTimer = setTimeout(() => {
      const callback = quiet?.callback
      quiet = undefined
      callback?.()
    }, delay)
  }

  function onUpdateDataFinal(callback: () => void, delay: number | boolean = 20) {
    quiet = { callback, delay: Number(delay) }
    awaitQuiet(Math.max(quiet.delay, unchangedDelay))
  }

  function measure(element: HTMLElement) {
    state.scrollHeight = Math.floor(element.scrollHeight)
    state.scrollRect = element.getBoundingClientRect()
    state.scrollTotal = Math.abs(element.scrollHeight - element.clientHeight)
    state.scrollStart = isChat ? -state.scrollTotal * sign : 0
    state.scrollEnd = isChat ? 0 : state.scrollTotal
  }

  function update(type: string | 0, srcEvent?: unknown) {
    const element = scroller.value
    if (!element) return
    state.scrollTop = Math.floor(element.scrollTop * sign)
    if (measuringKinds.includes(type)) measure(element)
    state.atTop = state.scrollTop <= state.scrollStart * sign + 5
    state.atBottom = state.scrollTop + 20 >= state.scrollEnd
    if (quiet) awaitQuiet(quiet.delay)
    updated({ type, srcEvent, target: { scrollTop: state.scrollTop, scrollLeft: element.scrollLeft } })
  }

  function positionOf(target: ScrollTarget, element: HTMLElement): number | undefined {
    if (target === 'top') return state.scrollStart
    if (target === 'bottom') return state.scrollEnd
    if (target === 'beside-end') return Math.abs(element.scrollTop) > 2 ? element.scrollTop : -2 * sign
    if (typeof target === 'number') return target
    if (!(target instanceof Element)) return undefined
    const distance = target.getBoundingClientRect().top - element.getBoundingClientRect().top
    return element.scrollTop + distance * sign
  }

  /** The frame in which the box corrects a long jump. */
  let approach = 0

  function scrollTo(target?: ScrollTarget, { lock, wait, ...options }: ScrollBoxOptions = {}) {
    cancelAnimationFrame(approach)
    place?.forget()
    if (lock) state.lockScroll = true
    // Content that still changes would stop a smooth movement halfway.
    if (wait) return onUpdateDataFinal(() => scrollTo(target, { behavior: 'instant', ...options }), wait)
    if (!lock) state.lockScroll = false
    const element = scroller.value
    if (target === null || target === undefined || !element) return

    const { behavior = 'smooth', topOffset = 0, left = element.scrollLeft } = options
    measure(element)
    const position = positionOf(target, element)
    if (position === undefined || Number.isNaN(position))
      return console.warn('failed to get target `top` value from `target`: ', target)
    const [least, most] = [state.scrollStart, state.scrollEnd].sort((a, b) => a - b) as [number, number]
    const top = Math.min(most, Math.max(least, position - topOffset * sign))
    const isFar = target instanceof Element && Math.abs(top - element.scrollTop) > 3 * element.clientHeight
    const isStill = behavior !== 'smooth' || isFar || prefersReducedMotion()
    element.scrollTo({ top, left, behavior: isStill ? 'instant' : 'smooth' })
    // The browser only guesses the sizes of distant content; once the element is near, they are right.
    if (isFar)
      approach = requestAnimationFrame(
        () => (approach = requestAnimationFrame(() => scrollTo(target, options))),
      )
  }

  const anchor = isChat ? useScrollAnchor(() => scroller.value, sign) : undefined
  const place = isChat ? useReadPlace(() => scroller.value) : undefined

  // Sizes are reported once a frame, when the layout is done anyway.
  const sizes = new ResizeObserver((entries) => {
    anchor?.keep()
    place?.restore()
    update(entries.some(({ target }) => target === scroller.value) ? 'resize' : 'mutation', entries)
  })

  onMounted(() => {
    const element = scroller.value!
    const scrolled = (event: Event) => {
      anchor?.note()
      place?.note()
      update('scroll', event)
    }
    element.addEventListener('scroll', scrolled, { passive: true })
    sizes.observe(element)
    sizes.observe(element.firstElementChild!)
  })

  onBeforeUnmount(() => {
    sizes.disconnect()
    place?.forget()
    clearTimeout(quietTimer)
  })

  return {
    state,
    scrollTo,
    onUpdateDataFinal,
    updateData: (event?: { type: string }) => update(event?.type ?? 0, event),
  }
}
