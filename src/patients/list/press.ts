import type { Directive } from 'vue'

const pressTime = 500
/** A finger that moves further scrolls or swipes. */
const moveThreshold = 3

const stops = new WeakMap<HTMLElement, () => void>()

/** Calls its handler when the element is held for half a second; the click that follows is none. */
export const vPress: Directive<HTMLElement, (event: PointerEvent) => void> = {
  mounted(element, { value: handler }) {
    if (typeof handler !== 'function') throw new Error('press directive required function handler as value')
    const listening = new AbortController()
    const { signal } = listening
    let timer: ReturnType<typeof setTimeout> | undefined
    let start: PointerEvent | undefined
    const cancel = () => clearTimeout(timer)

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
      (event) => {
        if (!event.isPrimary || event.button) return
        start = event
        timer = setTimeout(() => {
          swallowClick()
          handler(event)
        }, pressTime)
      },
      { signal },
    )
    element.addEventListener(
      'pointermove',
      ({ clientX, clientY }) => {
        if (start && Math.hypot(clientX - start.clientX, clientY - start.clientY) > moveThreshold) cancel()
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
