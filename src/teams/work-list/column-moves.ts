/*
 * Turns drags and key presses on the headings into calls of `move`, which does the reordering. A
 * drag starts in `startDrag`, notes its target in `dragOver`, and ends in `drop` or `endDrag`,
 * which clear the state. The keyboard takes one step at a time and does not touch that state.
 */
import { computed, nextTick, ref } from 'vue'
import type { WorkListColumn } from './columns'

/** Lets the user move columns by dragging their headings, or with Shift and an arrow key. */
export function useColumnMoves(
  columns: () => WorkListColumn[],
  isEnabled: () => boolean,
  move: (from: WorkListColumn, to: WorkListColumn) => void,
) {
  const dragged = ref<WorkListColumn>()
  const target = ref<WorkListColumn>()
  // Applies to the moved column and to the target alike, so nothing can take the place of the
  // priority.
  const canMove = (column?: WorkListColumn) => isEnabled() && !!column && column.id !== 'priority'

  function startDrag(event: DragEvent, column: WorkListColumn) {
    event.dataTransfer!.effectAllowed = 'move'
    event.dataTransfer!.setData('text/plain', '')
    dragged.value = column
  }
  function dragOver(event: DragEvent, column: WorkListColumn) {
    if (!dragged.value || !canMove(column)) return
    // Browsers allow a drop only where this default is prevented, so the return above rules a
    // heading out as a target.
    event.preventDefault()
    target.value = column
  }
  function endDrag() {
    dragged.value = target.value = undefined
  }
  function drop(column: WorkListColumn) {
    if (dragged.value && dragged.value !== column) move(dragged.value, column)
    endDrag()
  }
  /** The side of the target at which the dragged column will stand. */
  const landing = computed(() => {
    if (!dragged.value || !target.value || dragged.value === target.value) return undefined
    // A column dragged from index 1 to 3 lands after the target, and one from 3 to 1 before it.
    return columns().indexOf(dragged.value) < columns().indexOf(target.value) ? 'after' : 'before'
  })

  async function pressKey(event: KeyboardEvent, column: WorkListColumn) {
    const step = { ArrowLeft: -1, ArrowRight: 1 }[event.key]
    if (!step || !event.shiftKey || !canMove(column)) return
    event.preventDefault()
    const neighbour = columns()[columns().indexOf(column) + step]
    // Rejects both the priority column and the undefined neighbour beyond the end of the list.
    if (!canMove(neighbour)) return
    const control = event.target as HTMLElement
    move(column, neighbour!)
    // The moved heading loses the focus.
    await nextTick()
    control.focus()
  }

  return { dragged, target, landing, canMove, startDrag, dragOver, endDrag, drop, pressKey }
}
