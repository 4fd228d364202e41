import { shallowRef } from 'vue'

const minute = 60_000
const ticks = shallowRef(0)
let timer: ReturnType<typeof setTimeout> | undefined

/** Read by a view, it draws the view anew after each full minute. One timer serves them all, while there are any. */
export function followMinutes(): void {
  timer ??= setTimeout(
    () => {
      timer = undefined
      ticks.value++
    },
    minute - (Date.now() % minute) + 10,
  )
  void ticks.value
}

const lastPassed = shallowRef(0)
const awaited = new Set<number>()

/** Whether a moment lies ahead. A view that read it is drawn anew when it has passed. */
export function isAhead(moment: number): boolean {
  const rest = moment - Date.now()
  if (rest <= 0) return false
  void lastPassed.value
  if (awaited.has(moment)) return true
  awaited.add(moment)
  // Timers bear no more than some weeks.
  setTimeout(
    () => {
      awaited.delete(moment)
      lastPassed.value = Date.now()
    },
    Math.min(rest, 1440 * minute),
  )
  return true
}
