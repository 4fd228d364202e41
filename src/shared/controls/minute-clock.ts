import { shallowRef } from 'vue'

const minute = 60_000
const ticks = shallowRef(0)
let timer: ReturnType<typeof setTimeout> | undefined

/** Makes the view that calls it render again after each full minute. All views share one timer. */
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

/** Whether a time is in the future. A view that reads this renders again when the time has passed. */
export function isAhead(moment: number): boolean {
  const rest = moment - Date.now()
  if (rest <= 0) return false
  void lastPassed.value
  if (awaited.has(moment)) return true
  awaited.add(moment)
  // Waits a day at most, because timers fail with delays of more than some weeks.
  setTimeout(
    () => {
      awaited.delete(moment)
      lastPassed.value = Date.now()
    },
    Math.min(rest, 1440 * minute),
  )
  return true
}
