import { nextTick, watch } from 'vue'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { persist } from '../persist'
import type { PatientRecord } from '../protocol/patients'
import type { PatientLog, PatientSkel } from '../records/patients'
import { PatientObjs } from '../records/patients'
import { forgetUser } from '../root-mixin'
import { lostReply } from '../socket/messages'
import { _patients } from './patients'
import { testRoot } from './test-root'

beforeEach(() => {
  vi.useFakeTimers({ now: 1000 })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => vi.useRealTimers())

const setUp = (answers: Parameters<typeof testRoot>[0]['answers'] = {}) =>
  testRoot({ slices: [_patients], answers, members: { userObj: { user_uid: 'amelia' } } })

const harold = (more: Partial<PatientRecord> = {}): PatientRecord => ({
  patient_uid: 'harold',
  first_name: 'Harold',
  last_name: 'Finchley',
  clinical_info: 'Penicillin: anaphylaxis.',
  level: 'PRIMARY',
  ...more,
})

it('drops the time from a date of birth', () => {
  const [stored] = PatientObjs([]).upsert([{ patient_uid: 'harold', dob: '1951-08-09T00:00:00.000Z' }])
  expect(stored!.dob).toBe('1951-08-09')
})

describe('the list entry of a patient', () => {
  const sub = (level: string) => ({ user_uid: level, level }) as NonNullable<PatientRecord['subs']>[number]
  const log = (log_level: PatientLog['log_level'], timestamp: number): PatientLog => ({
    log_id: timestamp,
    log_level,
    timestamp,
    body: {},
  })

  it.each<[string, Partial<PatientRecord>, Partial<PatientSkel>]>([
    [
      'mine',
      { subs: [sub('PRIMARY')] },
      { _status: 'PRIMARY', _isInOrOutBound: false, _primaryCarer: 'PRIMARY' },
    ],
    [
      'referred by me',
      { subs: [sub('PENDING_REFERRAL')] },
      { _status: 'OUTBOUND_REFERRAL', _isInOrOutBound: true },
    ],
    [
      'referred by another user',
      { level: 'VIEW_EXTRA', subs: [sub('PENDING_REFERRAL')] },
      { _status: 'VIEW_EXTRA', _isInOrOutBound: false },
    ],
    [
      'handed over to me',
      { level: 'PENDING_HANDOVER' },
      { _status: 'PENDING_HANDOVER', _isInOrOutBound: true },
    ],
    [
      'unread',
      {
        last_read: 5,
        last_log_read: 7,
        last_update_to_read: 8,
        logs: [log('is-media', 4), log('is-note', 6), log('is-media', 7), log('is-note', 8)],
      },
      { _read: false, _logRead: false, _unreadTypes: ['is-note', 'is-media'] },
    ],
    ['without any times', {}, { _read: true, _logRead: true, lastTouch: 0, last_sub_read: 0 }],
    [
      'searched by place',
      { medicalLocation: { label: 'Ward 7B', suburb: 'Harbourside', state: 'NSW' } },
      { _s: 'Harold Finchley Penicillin: anaphylaxis. Ward 7B Harbourside NSW' },
    ],
  ])('%s', (_, patient, entry) => {
    const { root, push } = setUp()
    push('patient-push', harold(patient))
    expect(root.myPatientsSkel[0]).toMatchObject(entry)
  })
})

describe('access', () => {
  it('removes the data of a patient when it ends, and restores them with a push', () => {
    const { root, push } = setUp()
    push('patient-push', harold({ patient_id: '7741902', subs: [{ user_uid: 'tom', level: 'VIEW_ONLY' }] }))
    const record = root.knownPatient('harold')

    push('patient-push', harold({ level: 'REMOVED' }))
    expect(root.myPatientsSkel).toEqual([])
    expect(record).toMatchObject({ patient_uid: 'harold', level: 'REMOVED', _loadState: 'NOT_FOUND' })
    expect(JSON.stringify(record)).not.toMatch(/Harold|anaphylaxis|7741902|tom/)

    push('patient-push', harold())
    expect(record).toMatchObject({ fullName: 'Harold Finchley', _loadState: 'OK' })
    expect(root.myPatientsSkel).toHaveLength(1)
  })

  it('asks the server after a retraction, and again after a reconnect if the answer was lost', async () => {
    const { root, push, answers, sentData } = setUp({ 'get-patient': { data: [harold()] } })
    root.knownPatient('harold')
    await vi.advanceTimersByTimeAsync(50)
    answers['get-patient'] = { error: 'The connection was lost' }
    push('patient-retract', 'harold')
    await vi.advanceTimersByTimeAsync(50)
    expect(root.knownPatient('harold').first_name).toBe('Harold')

    answers['get-patient'] = { data: [] }
    root.trigger('connected')
    await vi.advanceTimersByTimeAsync(50)
    expect(sentData('get-patient')).toHaveLength(3)
    expect(root.knownPatient('harold')).toMatchObject({ first_name: '', _loadState: 'NOT_FOUND' })
    expect(root.myPatientsSkel).toEqual([])
  })
})

it('asks once for the patients that a page looks up, and not again for missing ones', async () => {
  const { root, sentData } = setUp({ 'get-patient': { data: [harold()] } })
  const look = () => ['harold', 'ines', 'harold'].map((uid) => root.knownPatient(uid))
  look()
  await vi.advanceTimersByTimeAsync(50)
  look()
  await vi.advanceTimersByTimeAsync(1000)
  expect(sentData('get-patient')).toEqual([{ patient_uid: ['harold', 'ines'] }])
  expect(look().map((patient) => patient._loadState)).toEqual(['OK', 'NOT_FOUND', 'OK'])
  expect(root.myPatientsSkel).toEqual([])
})

it('updates a card that is opened again after a reconnect', async () => {
  const { root, answers } = setUp({ 'get-patient': { data: [harold({ clinical_info: 'No allergies' })] } })
  const open = async () => {
    root.knownPatient('harold')
    await vi.advanceTimersByTimeAsync(50)
    return root.knownPatient('harold').clinical_info
  }
  await open()
  answers['get-patient'] = { data: [harold()] }
  expect(await open()).toBe('No allergies')
  root.trigger('connected')
  expect(await open()).toBe('Penicillin: anaphylaxis.')
})

it('keeps what is pushed while an older answer is on its way, and asks once more', async () => {
  const { root, push, answers, sentData } = setUp()
  answers['get-patient'] = () => {
    answers['get-patient'] = { data: [harold()] }
    push('patient-push', harold())
    return { data: [harold({ clinical_info: 'No allergies' })] }
  }
  root.knownPatient('harold')
  await vi.advanceTimersByTimeAsync(50)
  expect(root.knownPatient('harold').clinical_info).toBe('Penicillin: anaphylaxis.')
  await vi.advanceTimersByTimeAsync(1000)
  expect(root.knownPatient('harold')._loadState).toBe('OK')
  expect(sentData('get-patient')).toHaveLength(2)
})

it('shows all patients except one whose data cannot be read', async () => {
  const unreadable = harold({ patient_uid: 'broken', logs: 7 as never })
  const withoutLists = harold({ patient_uid: 'ines', subs: null as never, logs: null as never })
  const { root, push } = setUp({ 'my-patients': { data: [unreadable, withoutLists] } })
  await root.getMyPatients({ filters: {} })
  push('patient-push', [null as never, unreadable, harold()])
  expect(root.myPatientsSkel.map(({ patient_uid }) => patient_uid).sort()).toEqual(['harold', 'ines'])
  expect(root.knownPatient('ines').subs).toEqual([])
})

it('leaves out a patient whom the server retracts while the list is loading', async () => {
  const { root, push, answers } = setUp({ 'get-patient': { data: [] } })
  answers['my-patients'] = () => {
    answers['my-patients'] = { data: [harold({ patient_uid: 'ines' })] }
    push('patient-retract', 'harold')
    return { data: [harold(), harold({ patient_uid: 'ines' })] }
  }
  await root.getMyPatients({ filters: {} })
  expect(root.myPatientsSkel.map(({ patient_uid }) => patient_uid)).toEqual(['ines'])
})

it('triggers no watcher when the server sends the same data again', async () => {
  const patients = [
    harold({ logs: [], tags: ['Awaiting bed'] }),
    harold({ patient_uid: 'ines', last_update: 9 }),
  ]
  const { root } = setUp({ 'my-patients': { data: patients }, 'get-patient': { data: patients } })
  const load = async () => {
    root.trigger('connected')
    await root.getMyPatients({ filters: {} }, { forceFetch: true })
    void root.syncKnownPatients(['harold', 'ines'])
    await vi.advanceTimersByTimeAsync(50)
  }
  await load()
  const redraw = vi.fn()
  watch(() => [root.myPatientsSkel, root.patientObjStore], redraw, { deep: true })
  await load()
  await nextTick()
  expect(redraw).not.toHaveBeenCalled()
})

it('keeps loaded pages when one patient is loaded, and loads them again after a reconnect', async () => {
  const { root, sentData } = setUp({
    'my-patients': { data: [harold({ last_update: 7, last_update_to_read: 5 })], hasMore: true },
  })
  const first = await root.getMyPatients({ filters: { archived: false } })
  expect(first).toEqual({
    keys: ['harold'],
    hasMore: true,
    lastLoaded: { patient_uid: 'harold', last_update_to_read_timestamp: 5, last_update_timestamp: 7 },
  })
  expect(root.wsReady('my-patients')).toBe(true)

  const next = { filters: { archived: false, olderThan: first.lastLoaded } }
  await root.getMyPatients(next)
  await root.getMyPatients({ patient_uid: 'harold' })
  await root.getMyPatients(next)
  expect(sentData('my-patients')).toHaveLength(3)
  root.trigger('connected')
  await root.getMyPatients(next)
  expect(sentData('my-patients')).toHaveLength(4)
})

it('stores no answers that arrive after the user has signed out', async () => {
  const { root, answers } = setUp()
  const signOut = () => {
    forgetUser(root)
    return { data: [harold()] }
  }
  answers['my-patients'] = signOut
  answers['get-patient'] = signOut
  await root.getMyPatients({ filters: {} })
  root.knownPatient('harold')
  await vi.advanceTimersByTimeAsync(50)
  expect([root.patientObjStore, root.myPatientSkelStore]).toEqual([[], []])
})

describe('notes', () => {
  const stored = {
    log_id: 51,
    log_level: 'is-note',
    user_uid: 'amelia',
    timestamp: 1001,
    body: { note: '&lt;5' },
  } as const

  it('shows a note at once and replaces it by the stored one, from the push or the answer', async () => {
    const { root, push, answers } = setUp()
    push('patient-push', harold({ logs: [] }))
    const { logs } = root.patientObjStore[0]!
    answers['add-patient-note'] = ({ key }) => {
      expect(root.patientObjStore[0]!.logs).toMatchObject([{ pending: true, body: { note: '&lt;5' } }])
      push('patient-push', harold({ logs: [], last_update: 2 }))
      expect(root.patientObjStore[0]!.logs).toHaveLength(1)
      push('patient-push', harold({ logs: [{ ...stored, key }] }))
      return { data: { ...stored, key } }
    }
    expect(logs).toEqual([])
    expect(await root.addPatientNote('harold', '<5')).toMatchObject({ data: { log_id: 51 } })
    expect(root.patientObjStore[0]!.logs).toEqual([{ ...stored, key: expect.any(Number) }])
  })

  it('counts a note as stored when only the answer was lost', async () => {
    const { root, push, answers } = setUp()
    push('patient-push', harold({ logs: [] }))
    answers['add-patient-note'] = ({ key }) => {
      push('patient-push', harold({ logs: [{ ...stored, key }] }))
      return { error: 'The connection was lost' }
    }
    expect(await root.addPatientNote('harold', '<5')).toMatchObject({ data: { log_id: 51 } })
    expect(root.patientObjStore[0]!.logs).toEqual([{ ...stored, key: expect.any(Number) }])
  })

  it('keeps a refused note, and sends it again with the same key', async () => {
    const { root, push, answers, sentData } = setUp()
    push('patient-push', harold({ logs: [] }))
    expect(await root.addPatientNote('harold', 'one')).toMatchObject({ error: expect.any(String) })
    await root.addPatientNote('harold', 'two')
    const notes = () => root.patientObjStore[0]!.logs
    expect(notes()).toMatchObject([{ failed: true }, { failed: true }])

    answers['add-patient-note'] = { data: stored }
    await Promise.all([1, 2].map(() => root.addPatientNote('harold', 'one', notes()[0]!.key)))
    expect(sentData('add-patient-note')).toHaveLength(3)
    expect(notes()).toMatchObject([{ log_id: 51 }, { failed: true, body: { note: 'two' } }])
  })

  it('discards a note only if the server does not have it', async () => {
    const { root, push, answers } = setUp()
    push('patient-push', harold({ logs: [] }))
    for (const text of ['one', 'two']) await root.addPatientNote('harold', text)
    const { logs } = root.patientObjStore[0]!
    const [one, two] = logs.map(({ key }) => key!)
    expect(await root.discardPatientNote('harold', one!)).toHaveProperty('error')
    expect(root.patientObjStore[0]!.logs).toHaveLength(2)
    answers['get-patient-logs'] = { data: [{ ...stored, key: two }] }
    expect(await root.discardPatientNote('harold', one!)).toEqual({})
    expect(await root.discardPatientNote('harold', two!)).toMatchObject({ data: { log_id: 51 } })
    expect(root.patientObjStore[0]!.logs).toMatchObject([{ log_id: 51 }])
  })

  it('keeps unsent notes over a reload until the server has them', async () => {
    const reload = () => {
      const next = setUp()
      next.root.trigger('connected')
      next.push('patient-push', harold({ logs: [] }))
      return { ...next, notes: () => next.root.patientObjStore.flatMap(({ logs }) => logs) }
    }
    persist.user = 'amelia'
    const before = reload()
    for (const text of ['one', 'two']) await before.root.addPatientNote('harold', text)

    const { root, notes, push, answers } = reload()
    expect(notes()).toMatchObject([{ body: { note: 'one' }, failed: true }, { body: { note: 'two' } }])
    const [one, two] = notes().map(({ key }) => key)
    push('patient-push', harold({ logs: [{ ...stored, key: one }] }))
    answers['get-patient-logs'] = { data: [{ ...stored, key: two }] }
    await root.getPatientLogs({ patient_uid: 'harold', opts: {} })
    expect(reload().notes()).toEqual([])
  })
})

it('sends repeated read marks once, and none for route words such as "new"', async () => {
  const { root, sentData } = setUp()
  for (const uid of ['harold', 'new', 'submit', 'harold']) root.markPatientRead(uid, 'card')
  root.markPatientRead('harold', 'log')
  await vi.advanceTimersByTimeAsync(500)
  expect(sentData('mark-patient-read')).toEqual([
    { patient_uids: ['harold'], readType: 'card' },
    { patient_uids: ['harold'], readType: 'log' },
  ])
})

it('tells patients of the same name apart by their birthdays, and twins by their numbers', async () => {
  const looked = harold({
    patient_uid: 'looked',
    first_name: 'Baby',
    dob: '2026-12-24',
    patient_id: '5210001',
  })
  const { root, push } = setUp({ 'get-patient': { data: [looked] } })
  push('patient-push', [
    harold({ dob: '1951-08-09' }),
    harold({ patient_uid: 'son', first_name: ' harold', dob: '1980-01-01T00:00:00.000Z' }),
    harold({ patient_uid: 'ines', first_name: 'Ines', dob: '1960-02-02' }),
    harold({ patient_uid: 'one', first_name: 'Baby', dob: '2026-12-24', patient_id: '4410872' }),
    harold({
      patient_uid: 'other',
      first_name: 'Baby',
      dob: '2026-12-24',
      identifiers: [{ label: 'MRN', value: '7741902' }],
    }),
  ])
  root.knownPatient('looked')
  await vi.advanceTimersByTimeAsync(50)
  expect([...root.marksOfNamesakes]).toEqual([
    ['harold', 'Aug 09 1951'],
    ['son', 'Jan 01 1980'],
    ['one', 'Dec 24 2026, 4410872'],
    ['other', 'Dec 24 2026, 7741902'],
    ['looked', 'Dec 24 2026, 5210001'],
  ])
})

it('removes a tag from the list only if no other patient has it', () => {
  const { root, push } = setUp()
  push('patient-push', [harold({ tags: ['bed', 'physio'] }), harold({ patient_uid: 'ines', tags: ['bed'] })])
  root.myPatientsTags = ['bed', 'physio']
  for (const tag of ['bed', 'physio']) void root.patientRemoveTag({ tag, patient_uid: 'harold' })
  expect(root.myPatientsTags).toEqual(['bed'])
  expect(root.knownPatientTags).toEqual(['My Interesting Cases', 'Review Later', 'bed'])
})

it('loads the tags again when the server refuses to delete one', async () => {
  const { root } = setUp({ 'my-patients-tags': ['bed'] })
  root.myPatientsTags = ['bed']
  await root.patientsDeleteTag({ tag: 'bed' })
  await vi.advanceTimersByTimeAsync(0)
  expect(root.myPatientsTags).toEqual(['bed'])
})

it('escapes the notes of a handover before it is sent', async () => {
  const { root, sentData } = setUp()
  const handoverObj = { user_uid: 'tom', notes: 'SpO₂ <90', priority: 'HIGH' } as const
  await root.handoverPatient({ patient_uid: 'harold', handoverObj })
  expect(sentData('handover-patient')[0]!.handoverObj.notes).toBe('SpO₂ &lt;90')
})

it('sends files again only if they are not on the card, and not after the user has changed', async () => {
  const { root, sentData, answers } = setUp()
  const file = (file_uid: string) => ({ file_uid })
  answers['add-patient-media'] = lostReply()
  await root.addMediaPatient('harold', { files: [file('a')] })
  answers['get-patient'] = { data: [harold({ media: [file('a')] })] }
  expect(await root.addMediaPatient('harold', { files: [file('a')] })).toEqual({})
  expect(sentData('add-patient-media')).toHaveLength(1)

  answers['add-patient-media'] = lostReply()
  await root.addMediaPatient('harold', { files: [file('c')] })
  answers['get-patient'] = () => {
    forgetUser(root)
    return { data: [harold({ media: [] })] }
  }
  await root.addMediaPatient('harold', { files: [file('c')] })
  expect(sentData('add-patient-media')).toHaveLength(2)
})
