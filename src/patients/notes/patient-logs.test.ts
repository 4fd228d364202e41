import { expect, it, vi } from 'vitest'
import { reactive } from 'vue'
import type { DataOf } from '@/core/protocol'
import type { PatientLog, PatientObj } from '@/core/records/patients'
import { mount } from '@/shared/test-mount'
import { usePatientLogs } from './patient-logs'

const note = (log_id: number, text = `Note ${log_id}`): PatientLog => ({
  log_id,
  timestamp: log_id,
  user_uid: 'mei',
  body: { note: text },
})
const notes = (from: number, to: number) => Array.from({ length: to - from + 1 }, (_, n) => note(from + n))

/** Opens a card with the newest 20 notes; the server has all of them. */
async function open(count: number) {
  const patient = reactive({ patient_uid: 'harold', logs: notes(count - 19, count), first_logs: [note(1)] })
  let stored = count
  const getPatientLogs = async ({ opts }: DataOf<'get-patient-logs'>) => ({
    data: notes(1, stored)
      .filter(({ log_id }) => log_id < (opts.beforeLogId ?? Infinity))
      .reverse()
      .slice(0, opts.limit),
  })
  let logs!: ReturnType<typeof usePatientLogs>
  const Notes = {
    setup() {
      logs = usePatientLogs(() => patient as unknown as PatientObj, 'notes', 100, 0)
      return () => null
    },
  }
  const { root } = mount(Notes, {}, { getPatientLogs })
  const settled = () => vi.waitFor(() => expect(logs.loadingMore.value).toBe(false))
  await settled()
  return {
    root,
    logs,
    settled,
    write(upTo: number) {
      stored = upTo
      patient.logs = notes(upTo - 19, upTo)
    },
  }
}

it('leaves no gap when more notes were added while offline than a card contains', async () => {
  const { logs, settled, write } = await open(50)
  write(90)
  await vi.waitFor(() => expect(logs.shown.value[0]!.log_id).toBe(90))
  await settled()
  expect(logs.shown.value.map(({ log_id }) => log_id)).toEqual(notes(1, 90).map(({ log_id }) => 91 - log_id))
})

it('finds an old note while the first page is loading, and shows its correction', async () => {
  const { root, logs } = await open(250)
  void logs.more()
  expect(await logs.find(3)).toBe(true)
  root.trigger('updated-patient-note', note(3, 'Penicillin: anaphylaxis'))
  expect(logs.shown.value.find(({ log_id }) => log_id === 3)!.body.note).toBe('Penicillin: anaphylaxis')
})
