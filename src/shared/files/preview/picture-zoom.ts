import { Gesture } from '@use-gesture/vanilla'
import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { clickGap } from '@/core/document-root'

/** How long `dragging` stays true after a drag (ms), because the browser then sends a click. */
const settling = 50

/** A picture with a smaller scale returns to its original size. */
const smallestZoom = 1.1

/** Zooms and moves a picture with buttons, clicks and touch gestures. */
export function usePictureZoom(
  picture: () => HTMLElement | undefined,
  /** Called after each gesture, to log it. */
  tell: (action: string, event: Event) => void,
) {
  const scale = ref(1)
  /** The point that stays in its place while the picture grows, in percent of the picture. */
  const origin = shallowRef([50, 50])
  /** Offset in pixels of the picture. */
  const translate = shallowRef([0, 0])
  /** True until shortly after the movement, so that the click at its end does not zoom. */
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

  /** Makes a point of the screen the centre of the next zoom. */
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
