import { onBeforeUnmount, ref } from 'vue'
import type { BuildInfo } from '@/core/build-info'

/** Height of the visible page (px). An on-screen keyboard takes more of it than the bars of a browser do. */
const freeHeight = () => window.visualViewport?.height ?? window.innerHeight
const bars = 100

/** Tells whether the user of a touchscreen types on a real keyboard, so that none comes up on the screen. */
export function useHardwareKeyboard({ iOS }: BuildInfo) {
  /** Makes room for the bar of shortcuts that an iPad shows over the end of the page. */
  const iPadPadding = ref(false)
  let atFocus = { height: 0, width: 0, angle: 0 }
  let timer: ReturnType<typeof setTimeout> | undefined

  /**
   * Gives the height without a keyboard. After a rotation, this is the former width without the browser's
   * bars.
   */
  const heightBefore = () =>
    screen.orientation?.angle === atFocus.angle ? atFocus.height : atFocus.width - bars

  // With a mouse, the page may be zoomed or the window low, so that the height tells nothing. The second
  // limit is for an on-screen keyboard that was already open for another field.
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
