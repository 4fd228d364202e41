import { computed, ref, watch } from 'vue'
import { persist } from '@/core/persist'
import type { CaseSort } from '@/core/protocol/cases'
import { moveItem } from '@/shared/forms/reorder'
import { workListKey } from '../membership'

export interface WorkListColumn {
  id: string
  /** The id of the column in the stored choice. */
  sid?: number
  text: string
  /** The field by which the server sorts; unset if it cannot sort by this column. */
  by?: CaseSort['by']
  /** The width (px). The subject has none, and takes the remaining room. */
  width?: number
}

export const workListColumns: WorkListColumn[] = [
  { id: 'priority', text: 'Priority', by: 'priority_weight', width: 80 },
  { id: 'caseNo', sid: 1, text: 'Case #', by: 'date_created', width: 68 },
  { id: 'status', sid: 2, text: 'Status', by: 'status_weight', width: 78 },
  { id: 'created', sid: 3, text: 'Created', by: 'date_created', width: 80 },
  { id: 'creator', sid: 4, text: 'Creator', width: 68 },
  { id: 'patient', sid: 5, text: 'Patient', width: 72 },
  { id: 'labels', sid: 6, text: 'Labels', width: 60 },
  { id: 'claimer', sid: 7, text: 'Claimer', width: 66 },
  { id: 'subject', sid: 8, text: 'Subject' },
  { id: 'recent_activity', sid: 9, text: 'Recent', by: 'last_message_timestamp', width: 80 },
]
const [priority, ...movable] = workListColumns as [WorkListColumn, ...WorkListColumn[]]

export const defaultColumnChoice = [1, 8, 2, 3, 9, 4, 7, 5, 6]

/** Priority and number are always shown. */
export const canHide = ({ id }: WorkListColumn) => id !== 'priority' && id !== 'caseNo'

export type SortCriteria = CaseSort & { id: string; order: 'ASC' | 'DESC' }
const newestFirst: SortCriteria = { id: 'caseNo', by: 'date_created', order: 'DESC' }

/** The shown columns by `sid`, and the sort. */
interface StoredChoice {
  c?: number[]
  s?: SortCriteria
}

/** Keeps the user's choice of columns and order for the work list of a team. */
export function useColumns(teamUid: string) {
  const storedAs = workListKey(teamUid)
  const stored = persist.user.getItem<StoredChoice>(storedAs)

  const choice = ref(stored?.c ?? defaultColumnChoice)
  const columns = computed(() => [
    priority,
    ...choice.value.flatMap((sid) => movable.find((column) => column.sid === sid) ?? []),
  ])

  const isSound = ({ id, by, order }: SortCriteria) =>
    ['ASC', 'DESC'].includes(order) && columns.value.some((column) => column.id === id && column.by === by)
  const sortCriteria = ref(stored?.s && isSound(stored.s) ? stored.s : newestFirst)

  watch([choice, sortCriteria], ([c, s]) => persist.user.setItem(storedAs, { c, s }), { immediate: true })

  /** Sorts by the column, and reverses the direction, even if another column was sorted before. */
  function toggleSort({ id, by }: WorkListColumn) {
    if (by) sortCriteria.value = { id, by, order: sortCriteria.value.order === 'DESC' ? 'ASC' : 'DESC' }
  }

  function hide({ sid }: WorkListColumn) {
    choice.value = choice.value.filter((other) => other !== sid)
  }

  /** Moves a column to the right of the other if it comes from the left, otherwise to its left. */
  function move(from: WorkListColumn, to: WorkListColumn) {
    const places = [from, to].map(({ sid }) => choice.value.indexOf(sid ?? 0)) as [number, number]
    if (places.includes(-1)) return
    const moved = [...choice.value]
    moveItem(moved, ...places)
    choice.value = moved
  }

  const canReset = computed(() => choice.value.join() !== defaultColumnChoice.join())
  const reset = () => (choice.value = defaultColumnChoice)

  return { columns, sortCriteria, toggleSort, hide, move, canReset, reset }
}
