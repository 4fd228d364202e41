import { shallowRef } from 'vue'

const minute = 60_000
const latest = shallowRef(0)
let timer: ReturnType<typeof setTimeout> | undefined

/** Read by a view, it draws the view anew after each full minute. One timer serves them all, while there are any. */
export function followMinutes(): void {
  timer ??= setTimeout(
    () => {
      timer = undefined
      latest.value = Date.now()
    },
    minute - (Date.now() % minute) + 10,
  )
  void latest.value
}
