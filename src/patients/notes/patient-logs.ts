import { computed, shallowReactive, ref, watch } from 'vue'
import type { PatientLog, PatientObj } from '@/core/records/patients'
import { useRoot } from '@/core/root'

export type LogKind = 'notes' | 'logs'

/** Notes have an author. */
export const isOfKind = (kind: LogKind) => (log: PatientLog) => !!log.user_uid === (kind === 'notes')

/** What was written about a patient, or what happened to the card: newest first, page by page. */
export function usePatientLogs(patient: () => PatientObj, kind: LogKind, limit: number, hardLimit: number) {
  const root = useRoot()
  const { patient_uid } = patient()

  /** The record holds the newest ones only. */
  const earlier = shallowReactive(new Map<number, PatientLog>())
  const isComplete = ref(false)
  const loadingMore = ref(false)
  const keep = (logs: PatientLog[]) => {
    for (const log of logs) if (!log.pending) earlier.set(log.log_id, log)
  }
  watch(() => [...patient().logs], keep, { immediate: true })

  const all = computed(() => {
    const byId = new Map([...earlier, ...patient().logs.map((log) => [log.log_id, log] as const)])
    return [...byId.values()]
      .filter((log) => isOfKind(kind)(log) && !log.media)
      .sort((a, b) => b.timestamp - a.timestamp)
  })
  const shown = computed(() => (hardLimit ? all.value.slice(0, hardLimit) : all.value))

  const hasMore = computed(() => {
    const first = patient().first_logs.find(isOfKind(kind))
    return !hardLimit && !isComplete.value && !(first && earlier.has(first.log_id))
  })

  async function more() {
    if (loadingMore.value) return
    loadingMore.value = true
    const confirmed = all.value.filter((log) => !log.pending)
    const opts = { limit: Math.max(limit, 5), type: kind, beforeLogId: confirmed.at(-1)?.log_id }
    const reply = await root.getPatientLogs({ patient_uid, opts })
    loadingMore.value = false
    if (!reply.data) return void root.succeeded(reply)
    keep(reply.data)
    isComplete.value = reply.data.length < opts.limit
  }
  if (!limit || limit > 5) void more()

  /** Loads until the entry is there. */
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
