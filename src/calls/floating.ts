import type { ShallowRef } from 'vue'
import { onBeforeUnmount, onMounted, watch } from 'vue'
import { prefersReducedMotion } from '@/shared/controls/reduced-motion'
import { callLink } from './call-link'

interface Point {
  x: number
  y: number
}

const margin = 16
const friction = 0.9
/** The part of the way back into the window that the card moves in each frame. */
const pull = 0.2

/** The initial place of the small view: below the top bar, at the right edge of the app. */
function home(): Point {
  const { right } = document.querySelector('#app')!.getBoundingClientRect()
  return { x: right - 400, y: 160 }
}

/** Lets the user drag the card. On release it glides on, and returns into the window if it has left it. */
export function useFloating(card: Readonly<ShallowRef<HTMLElement | null>>) {
  let grip: Point | undefined
  let speed: Point = { x: 0, y: 0 }
  let frame = 0

  function inside({ x, y }: Point): Point {
    const { offsetWidth, offsetHeight } = card.value!
    const within = (value: number, room: number) => Math.max(margin, Math.min(value, room - margin))
    return { x: within(x, innerWidth - offsetWidth), y: within(y, innerHeight - offsetHeight) }
  }

  function settle() {
    cancelAnimationFrame(frame)
    if (card.value) callLink.position = inside(callLink.position ?? home())
  }

  function glide() {
    const position = callLink.position!
    const goal = inside(position)
    speed = { x: speed.x * friction, y: speed.y * friction }
    const step = {
      x: speed.x + (goal.x - position.x) * pull,
      y: speed.y + (goal.y - position.y) * pull,
    }
    if (Math.abs(step.x) + Math.abs(step.y) < 0.5) return settle()
    callLink.position = { x: position.x + step.x, y: position.y + step.y }
    frame = requestAnimationFrame(glide)
  }

  function press(event: PointerEvent) {
    if (event.button || (event.target as Element).closest('button')) return
    cancelAnimationFrame(frame)
    speed = { x: 0, y: 0 }
    const { x, y } = callLink.position!
    grip = { x: event.clientX - x, y: event.clientY - y }
    card.value!.setPointerCapture(event.pointerId)
  }

  function move(event: PointerEvent) {
    if (!grip) return
    const { x, y } = callLink.position!
    callLink.position = { x: event.clientX - grip.x, y: event.clientY - grip.y }
    speed = { x: callLink.position.x - x, y: callLink.position.y - y }
  }

  function release() {
    if (!grip) return
    grip = undefined
    if (prefersReducedMotion()) settle()
    else glide()
  }

  // "Show Call" clears the position.
  watch(
    () => !callLink.position,
    (isLost) => isLost && settle(),
  )
  const sizes = new ResizeObserver(() => grip || settle())
  onMounted(() => {
    settle()
    sizes.observe(card.value!)
  })
  addEventListener('resize', settle)
  onBeforeUnmount(() => {
    cancelAnimationFrame(frame)
    sizes.disconnect()
    removeEventListener('resize', settle)
  })

  return { press, move, release }
}
