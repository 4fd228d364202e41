import { nextTick, ref } from 'vue'

/**
 * Lets the user reorder rows by dragging a grip, or with the arrow keys on it. Each row needs `data-place`
 * with its position, and its grip needs the attributes of `grip(position)`.
 */
export function useReorder(move: (from: number, to: number) => void) {
  const dragged = ref<number | null>(null)
  /** Position to which the dragged row would move. */
  const target = ref<number | null>(null)

  const rowOf = (element: Element | null) => element?.closest<HTMLElement>('[data-place]')

  function drag({ currentTarget, clientX, clientY }: PointerEvent) {
    if (dragged.value === null) return
    const row = rowOf(document.elementFromPoint(clientX, clientY))
    if (row?.parentElement === rowOf(currentTarget as Element)?.parentElement)
      target.value = Number(row!.dataset.place)
  }

  function stop() {
    dragged.value = target.value = null
  }

  function drop() {
    const [from, to] = [dragged.value, target.value]
    stop()
    if (from !== null && to !== null && from !== to) move(from, to)
  }

  async function pressKey(event: KeyboardEvent, place: number) {
    const step = { ArrowUp: -1, ArrowDown: 1 }[event.key]
    if (!step) return
    event.preventDefault()
    const grip = event.currentTarget as HTMLElement
    move(place, place + step)
    await nextTick()
    grip.focus()
  }

  const grip = (place: number) => ({
    onPointerdown(event: PointerEvent) {
      ;(event.currentTarget as Element).setPointerCapture(event.pointerId)
      dragged.value = target.value = place
    },
    onPointermove: drag,
    onPointerup: drop,
    onPointercancel: stop,
    onKeydown: (event: KeyboardEvent) => pressKey(event, place),
  })

  return { dragged, target, grip }
}

/** Moves an item; does nothing if the new position does not exist. */
export function moveItem(list: unknown[], from: number, to: number): void {
  if (to >= 0 && to < list.length) list.splice(to, 0, ...list.splice(from, 1))
}
