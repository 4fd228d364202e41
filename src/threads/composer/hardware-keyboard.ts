import { onBeforeUnmount, ref } from 'vue'
import type { BuildInfo } from '@/core/build-info'

/** An on-screen keyboard makes it smaller by more than the bars of a browser do. */
const freeHeight = () => window.visualViewport?.height ?? window.innerHeight
const bars = 100

/** Tells whether a device with a touchscreen is typed on with a real keyboard: then none comes up on the screen. */
export function useHardwareKeyboard({ iOS }: BuildInfo) {
  /** A tablet shows a bar of shortcuts over the end of the page. */
  const iPadPadding = ref(false)
  let atFocus = { height: 0, width: 0, angle: 0 }
  let timer: ReturnType<typeof setTimeout> | undefined

  /** A screen that was turned since is as high as it was wide, without the bars of its longer side. */
  const heightBefore = () =>
    screen.orientation?.angle === atFocus.angle ? atFocus.height : atFocus.width - bars

  // Who works with a mouse may zoom the page or make its window lower. The second limit is for a keyboard that was
  // there before, for another field.
  const isReal = () =>
    matchMedia('(pointer: fine)').matches ||
    freeHeight() > Math.max(heightBefore() - bars, window.innerHeight * 0.75)

  function focused() {
    atFocus = { height: freeHeight(), width: window.innerWidth, angle: screen.orientation?.angle }
    clearTimeout(timer)
    timer = setTimeout(() => (iPadPadding.value = iOS === 'iPad' && isReal()), 250)
  }

  function blurred() {
    clearTimeout(timer)
    iPadPadding.value = false
  }

  onBeforeUnmount(blurred)
  return { isReal, iPadPadding, focused, blurred }
}
