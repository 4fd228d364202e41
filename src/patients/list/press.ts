import type { Directive } from 'vue'

type Handler = (press: { type: 'press'; target: HTMLElement; srcEvent: PointerEvent }) => void

interface Press {
  handler: Handler
  /** Duration of a long press (ms). */
  time?: number
  /** How far the element may move during the press, for example by scrolling (px). */
  cancelMoveThrehold?: number
}

const stops = new WeakMap<HTMLElement, () => void>()

/**
 * Calls the handler after a long press of 500 ms, or of the directive's argument (ms), and ignores the click
 * that follows.
 */
export const vPress: Directive<HTMLElement, Handler | Press> = {
  mounted(element, { value, arg }) {
    const {
      handler,
      time,
      cancelMoveThrehold = 3,
    } = typeof value === 'function' ? { handler: value } : { ...value }
    if (!handler) throw new Error('press directive required function handler as value or in value')
    const listening = new AbortController()
    const { signal } = listening
    let timer: ReturnType<typeof setTimeout> | undefined
    let start: DOMRect | undefined
    const cancel = () => {
      clearTimeout(timer)
      start = undefined
    }

    const swallowClick = () => {
      const swallow = (event: Event) => {
        event.stopPropagation()
        event.preventDefault()
      }
      element.addEventListener('click', swallow, { capture: true, once: true, signal })
      window.addEventListener(
        'pointerup',
        () => setTimeout(() => element.removeEventListener('click', swallow, { capture: true }), 50),
        { once: true, signal },
      )
    }

    element.addEventListener(
      'pointerdown',
      (srcEvent) => {
        if (!srcEvent.isPrimary || srcEvent.button) return
        start = element.getBoundingClientRect()
        timer = setTimeout(
          () => {
            swallowClick()
            handler({ type: 'press', target: element, srcEvent })
          },
          Number(arg) || time || 500,
        )
      },
      { signal },
    )
    // Checks the position of the element, not of the pointer, because fingers always move a little.
    element.addEventListener(
      'pointermove',
      () => {
        if (!start) return
        const { x, y } = element.getBoundingClientRect()
        if (Math.hypot(x - start.x, y - start.y) > cancelMoveThrehold) cancel()
      },
      { signal },
    )
    for (const name of ['pointerup', 'pointercancel', 'pointerleave', 'click'])
      element.addEventListener(name, cancel, { signal })
    stops.set(element, () => {
      cancel()
      listening.abort()
    })
  },
  unmounted: (element) => stops.get(element)?.(),
}
