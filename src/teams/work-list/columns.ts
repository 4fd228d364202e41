import { computed, ref, watch } from 'vue'
import { persist } from '@/core/persist'
import type { CaseSort } from '@/core/protocol/cases'
import { moveItem } from '@/shared/forms/reorder'
import { workListKey } from '../membership'

export interface WorkListColumn {
  id: string
  /** Stands for the column in what is stored. */
  sid?: number
  text: string
  /** What the server sorts by, where it can. */
  by?: CaseSort['by']
  /** In pixels; the subject takes what is left. */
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

/** Both always stand where people look for them. */
export const canHide = ({ id }: WorkListColumn) => id !== 'priority' && id !== 'caseNo'

export type SortCriteria = CaseSort & { id: string; order: 'ASC' | 'DESC' }
const newestFirst: SortCriteria = { id: 'caseNo', by: 'date_created', order: 'DESC' }

/** The shown columns by `sid`, and the sort. */
interface StoredChoice {
  c?: number[]
  s?: SortCriteria
}

/** What the user has made of the work list of one team. */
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

  /** Another column takes over the direction, turned as well. */
  function toggleSort({ id, by }: WorkListColumn) {
    if (by) sortCriteria.value = { id, by, order: sortCriteria.value.order === 'DESC' ? 'ASC' : 'DESC' }
  }

  function hide({ sid }: WorkListColumn) {
    choice.value = choice.value.filter((other) => other !== sid)
  }

  /** To the right it lands behind the other column, to the left before it. */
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
