import type { MaybeRefOrGetter, Ref } from 'vue'
import { toValue, watch } from 'vue'

interface Beside {
  /** What belongs to it and lies elsewhere, such as the button that opens it. */
  except?: string
  /** A finger presses what it hits, too, everywhere or on what matches: for what one goes on working beside. */
  letsFingersThrough?: boolean | string
}

/**
 * Closes something when somebody presses beside it. A mouse click presses what it hits as well; a finger, which is
 * less exact and may find everything moved, only closes.
 */
export function usePressBeside(
  area: Readonly<Ref<Element | null>>,
  isOpen: MaybeRefOrGetter<boolean>,
  close: (event: Event) => void,
  { except, letsFingersThrough }: Beside = {},
): void {
  /** Who selects text inside may let go outside. */
  let beganInside = false

  const isInside = (event: Event) =>
    // A press that goes nowhere for now closes nothing.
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
