/*
 * Runs patient requests against a fresh sandbox world and checks both the answers and the pushes
 * that follow from them. setUp wires the world to an array in place of real connections. Each test
 * sends requests as a named person through ask, then reads the world itself or filters the
 * recorded pushes by event. The tests rely on the seeded patients and people, whose ids uidOf and
 * personUid derive from fixed names.
 */
import { expect, it } from 'vitest'
import type { PatientRequests } from '../src/core/protocol/patients'
import { createWorld } from './create-world'
import { unreadPatients } from './patient-records'
import { patientsHandlers } from './patients'
import { personUid } from './people'
import { uidOf } from './uid'

/**
 * Each call builds its own world and push list, so changes made in one test do not reach the next.
 */
const setUp = () => {
  const pushes: { to: string[]; event: string; data: unknown }[] = []
  const world = createWorld({
    // The recipients are copied into a new array, so the record keeps the list as it was at the
    // time of the push.
    push: (to, event, data) => void pushes.push({ to: [...to], event, data }),
    endSessions: () => {},
    now: () => Date.now(),
    tell: () => {},
  })
  const handlers = patientsHandlers(world)
  const ask = <N extends keyof PatientRequests>(name: N, data: PatientRequests[N]['data'], person: string) =>
    handlers[name](data, { uid: personUid(person), token: '' })
  const told = (event: string) => pushes.filter((push) => push.event === event).flatMap((push) => push.to)
  return { world, ask, told, pushes }
}

it('lets a referral wait for the first who accepts it', async () => {
  const { world, ask, told } = setUp()
  const patient_uid = uidOf('patient:delphine-arcaro')
  // This is a function because the list has to be computed again after the referral is accepted.
  const waiting = () => unreadPatients(world, personUid('joseph')).referrals
  const levelFor = async (person: string) =>
    (await ask('get-patient', { patient_uid: [patient_uid] }, person)).data?.[0]?.level
  expect(waiting()).toEqual([patient_uid])
  expect(await levelFor('amelia')).toBe('PRIMARY')

  expect(await ask('accept-refer-patient', { patient_uid }, 'hana')).toEqual({})
  // The accepter becomes primary carer, the former one keeps VIEW_EXTRA, and the other person
  // asked had no earlier level to return to, so the card is gone for him.
  expect(await Promise.all(['hana', 'amelia', 'joseph'].map(levelFor))).toEqual([
    'PRIMARY',
    'VIEW_EXTRA',
    undefined,
  ])
  expect(waiting()).toEqual([])
  expect(told('patient-retract')).toEqual([personUid('joseph')])
  expect(await ask('accept-refer-patient', { patient_uid }, 'joseph')).toHaveProperty('error')
})

it('keeps the whole provider that was chosen by its place, until none is chosen', async () => {
  const { world, ask } = setUp()
  const patient_uid = uidOf('patient:percival-okonjo')
  const provider = () => world.patients.get(patient_uid)!.card.provider
  const mloc_uid = uidOf('place:chest-clinic')
  const send = (provider: { mloc_uid: string } | null) => {
    const referralObj = { user_uids: [personUid('tom')], priority: 'NORMAL' as const, provider }
    return ask('refer-patient', { patient_uid, referralObj }, 'amelia')
  }

  expect(await send({ mloc_uid })).toEqual({})
  const text = '2847194X (Chest Clinic)'
  expect(provider()).toEqual({
    mloc_uid,
    provider_no: '2847194X',
    label: 'Chest Clinic',
    text,
    fullLocationLabel: text,
  })
  await send(null)
  expect(provider()).toBeNull()
})

it('tells the organisation how many patients are shared with it, and who may no longer open the card', async () => {
  const { ask, told, pushes } = setUp()
  const share = { patient_uid: uidOf('patient:harold-finchley'), org_uid: uidOf('org:harbourside') }
  // The count comes from the latest org-push, so it has to be read before the next request sends
  // another.
  const count = () =>
    (pushes.findLast(({ event }) => event === 'org-push')?.data as { org_patients_count: number })
      .org_patients_count
  await ask('update-patient-org', share, 'amelia')
  // The undefined org_uid overrides the one in share, so the handler keeps the organisation and
  // changes the availability alone.
  await ask('update-patient-org', { ...share, org_uid: undefined, org_available: true }, 'amelia')
  const shared = count()
  await ask('update-patient-org', { ...share, org_uid: undefined, org_available: false }, 'amelia')
  expect(count()).toBe(shared - 1)
  expect(told('patient-retract')).toContain(personUid('hana'))
  expect(told('patient-retract')).not.toContain(personUid('tom'))
})
