import { expect, it, vi } from 'vitest'
import { nextTick, reactive } from 'vue'
import type { PatientLog } from '@/core/records/patients'
import { mount } from '@/shared/test-mount'
import PatientsNotes from './PatientsNotes.vue'

it('marks each new note as read, and shows no readers at a note that was not sent', async () => {
  const note = (log_id: number, more: Partial<PatientLog> = {}): PatientLog => ({
    log_id,
    timestamp: log_id,
    user_uid: 'amelia',
    body: { note: `Note ${log_id}` },
    ...more,
  })
  const patient = reactive({
    _loadState: 'OK',
    level: 'PRIMARY',
    archived: true,
    subs: [{ user_uid: 'mei', level: 'VIEW_EXTRA', last_log_read: 100 }],
    logs: [note(1), note(2, { pending: true, failed: true })],
    first_logs: [note(1)],
  })
  const markPatientRead = vi.fn()
  const { element } = mount(
    PatientsNotes,
    { patientUid: 'harold', type: 'notes', limit: 2, inView: true },
    {
      knownPatient: () => patient,
      knownUser: () => ({ fullName: 'Mei Tan' }),
      userObj: { user_uid: 'amelia' },
      browserFocus: true,
      markPatientRead,
      $route: { hash: '', params: {} },
    },
  )
  const readers = [...element.querySelectorAll('li')].map((line) => !!line.querySelector('.read-by'))
  expect(readers).toEqual([false, true])

  // The record contains only the newest notes.
  patient.logs = [note(3), note(4)]
  await nextTick()
  expect(markPatientRead).toHaveBeenCalledTimes(2)
})
