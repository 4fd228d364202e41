import type { MaybeRefOrGetter, Ref } from 'vue'
import { toValue, watch } from 'vue'

interface Beside {
  /** Selector of other elements that belong to the area, such as the button that opens it. */
  except?: string
  /**
   * Lets touches also press what they hit, everywhere or on elements that match the selector. For areas that
   * stay open while the user works beside them.
   */
  letsFingersThrough?: boolean | string
}

/**
 * Closes an area when the user presses beside it. A mouse click also presses what it hits. A touch only
 * closes, because it is less exact and the content may have moved.
 */
export function usePressBeside(
  area: Readonly<Ref<Element | null>>,
  isOpen: MaybeRefOrGetter<boolean>,
  close: (event: Event) => void,
  { except, letsFingersThrough }: Beside = {},
): void {
  /** The press began inside: a text selection that ends outside must not close the area. */
  let beganInside = false

  const isInside = (event: Event) =>
    // During a `clickGap` all presses hit the root element; they close nothing.
    event.target === document.documentElement ||
    event.composedPath().includes(area.value!) ||
    !!(except && (event.target as Element).closest(except))

  const isLetThrough = ({ target }: Event) =>
    typeof letsFingersThrough === 'string'
      ? !!(target as Element).closest(letsFingersThrough)
      : letsFingersThrough

  function begin(event: Event) {
    beganInside = isInside(event)
    const isTouch = event.type === 'touchstart'
    if (beganInside || (!isTouch && (event as PointerEvent).pointerType !== 'touch')) return
    if (!isLetThrough(event)) {
      event.stopPropagation()
      event.preventDefault()
    }
    if (isTouch) close(event)
  }

  function click(event: Event) {
    if (!beganInside && !isInside(event)) close(event)
    beganInside = false
  }

  watch(
    () => toValue(isOpen),
    (open, _, onCleanup) => {
      if (!open) return
      beganInside = false
      const listening = new AbortController()
      const options = { capture: true, passive: false, signal: listening.signal }
      document.addEventListener('pointerdown', begin, options)
      document.addEventListener('touchstart', begin, options)
      document.addEventListener('click', click, options)
      onCleanup(() => listening.abort())
    },
    { immediate: true },
  )
}
