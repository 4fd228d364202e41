import { computed, ref, shallowReactive, shallowRef, watch } from 'vue'
import type { PatientLog, PatientObj } from '@/core/records/patients'
import { useRoot } from '@/core/root'
import { useWhen } from '@/core/use-when'

export type LogKind = 'notes' | 'logs'

/** Only notes have an author. */
const isOfKind = (kind: LogKind) => (log: PatientLog) => !!log.user_uid === (kind === 'notes')

/** Gives the notes about a patient or the activity log of the card, newest first, and loads older pages. */
export function usePatientLogs(patient: () => PatientObj, kind: LogKind, limit: number, hardLimit: number) {
  const root = useRoot()
  const { patient_uid } = patient()

  /** All entries that have been loaded, because the record contains only the newest ones. */
  const earlier = shallowReactive(new Map<number, PatientLog>())
  const isComplete = ref(false)
  const hasPages = !limit || limit > 5
  const keep = (logs: PatientLog[]) => {
    for (const log of logs) if (!log.pending) earlier.set(log.log_id, log)
  }

  /**
   * Rises when entries are missing between the loaded ones and the newest, after a long time offline. The
   * loaded entries are then discarded.
   */
  let run = 0
  function take(logs: PatientLog[]) {
    const ids = logs.flatMap(({ pending, log_id }) => (pending ? [] : log_id))
    const hasGap = ids.length > 0 && earlier.size > 0 && Math.min(...ids) > Math.max(...earlier.keys())
    if (hasGap) {
      run++
      earlier.clear()
      isComplete.value = false
    }
    keep(logs)
    if (hasGap && hasPages) void more()
  }
  watch(() => [...patient().logs], take, { immediate: true })
  useWhen('updated-patient-note', (log) => {
    if (earlier.has(log.log_id)) earlier.set(log.log_id, log)
  })

  /** Puts unsent notes first, because the clock of the device may be wrong. */
  const timeOf = ({ pending, timestamp }: PatientLog) => (pending ? Infinity : timestamp)
  const all = computed(() => {
    const byId = new Map([...earlier, ...patient().logs.map((log) => [log.log_id, log] as const)])
    return [...byId.values()]
      .filter((log) => isOfKind(kind)(log) && !log.media)
      .sort((a, b) => timeOf(b) - timeOf(a) || b.log_id - a.log_id)
  })
  const shown = computed(() => (hardLimit ? all.value.slice(0, hardLimit) : all.value))

  const hasMore = computed(() => {
    const first = patient().first_logs.find(isOfKind(kind))
    return !hardLimit && !isComplete.value && !(first && earlier.has(first.log_id))
  })

  async function load(): Promise<void> {
    const mine = run
    const confirmed = all.value.filter((log) => !log.pending)
    const opts = { limit: Math.max(limit, 5), type: kind, beforeLogId: confirmed.at(-1)?.log_id }
    const reply = await root.getPatientLogs({ patient_uid, opts })
    if (mine !== run) return load()
    if (!reply.data) return void root.succeeded(reply)
    keep(reply.data)
    isComplete.value = reply.data.length < opts.limit
  }

  /** The page that is loading; further requests wait for it. */
  const underway = shallowRef<Promise<void>>()
  const loadingMore = computed(() => !!underway.value)
  const more = () => (underway.value ??= load().finally(() => (underway.value = undefined)))
  if (hasPages) void more()

  /** Loads older pages until the entry is found. Gives whether it was found. */
  async function find(log_id: number): Promise<boolean> {
    while (!all.value.some((log) => log.log_id === log_id)) {
      const before = earlier.size
      if (!hasMore.value) return false
      await more()
      if (earlier.size === before) return false
    }
    return true
  }

  return { shown, hasMore, loadingMore, more, find }
}
