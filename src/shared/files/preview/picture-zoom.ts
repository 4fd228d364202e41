import { Gesture } from '@use-gesture/vanilla'
import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { clickGap } from '@/core/document-root'

/** The click that ends a movement comes right after it. */
const settling = 50

/** Below this a picture snaps back to its size. */
const smallestZoom = 1.1

/** Enlarges and moves a picture, with buttons, clicks and fingers. */
export function usePictureZoom(
  picture: () => HTMLElement | undefined,
  /** Hears of what fingers and the mouse did. */
  tell: (action: string, event: Event) => void,
) {
  const scale = ref(1)
  /** The point that stays in its place while the picture grows, in percent of the picture. */
  const origin = shallowRef([50, 50])
  /** Pixels of the picture. */
  const translate = shallowRef([0, 0])
  /** Also for a moment after the movement. */
  const dragging = ref(false)
  const pinching = ref(false)

  const isScaled = computed(() => scale.value !== 1)
  const style = computed(() => ({
    transform: `scale(${scale.value}) translate3d(${translate.value[0]}px, ${translate.value[1]}px, 0)`,
    transformOrigin: `${origin.value[0]}% ${origin.value[1]}%`,
  }))

  function restore() {
    scale.value = 1
    origin.value = [50, 50]
    translate.value = [0, 0]
  }

  function reset() {
    clickGap()
    restore()
  }

  function setScale(wanted: number) {
    if (wanted < smallestZoom) reset()
    else scale.value = wanted
  }

  const zoomIn = () => setScale(scale.value * 1.5)
  const zoomOut = () => setScale(Math.max(1, scale.value * 0.5))

  /** The place that is pressed stays where it is. */
  function aim(x: number, y: number) {
    const { left, top, width, height } = picture()!.getBoundingClientRect()
    translate.value = [0, 0]
    origin.value = [((x - left) / width) * 100, ((y - top) / height) * 100]
  }

  let settled: ReturnType<typeof setTimeout> | undefined

  const follow = (element: HTMLElement) =>
    new Gesture(
      element,
      {
        onDrag({ tap, last, delta, movement, event }) {
          if (tap || pinching.value) return
          clearTimeout(settled)
          dragging.value = true
          if (isScaled.value)
            translate.value = translate.value.map((place, axis) => place + delta[axis]! / scale.value)
          if (!last) return
          settled = setTimeout(() => (dragging.value = false), settling)
          if (isScaled.value && movement.some(Boolean)) tell('action:pan', event)
        },
        onPinch({ first, last, movement: [factor], origin: [x, y], memo = scale.value, event }) {
          if (first && !isScaled.value) aim(x, y)
          pinching.value = !last
          scale.value = Math.max(1, memo * factor)
          if (!last) return memo
          if (scale.value < smallestZoom) reset()
          else if (scale.value !== memo) tell('action:pinch', event)
        },
      },
      { drag: { filterTaps: true }, eventOptions: { passive: false } },
    )

  let gesture: Gesture | undefined
  watch(
    picture,
    (element) => {
      gesture?.destroy()
      gesture = element && follow(element)
    },
    { flush: 'post' },
  )
  onScopeDispose(() => {
    gesture?.destroy()
    clearTimeout(settled)
  })

  return { scale, style, isScaled, dragging, pinching, restore, reset, zoomIn, zoomOut, aim }
}
