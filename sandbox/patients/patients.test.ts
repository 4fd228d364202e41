/*
 * Runs patient requests against a test hospital and checks both the replies and the messages
 * pushed to other users. Each test builds its own world with testHospital, asks as a named person
 * and looks up its patient by a uid made from the name. What a user was pushed is read back with
 * `told`.
 */
import { expect, it } from 'vitest'
import { unreadPatients } from './patient-records'
import { personUid } from '../account/people'
import { testHospital } from '../test-hospital'
import { uidOf } from '../uid'

it('keeps a referral open until the first person accepts it', async () => {
  const { world, ask, told } = testHospital()
  const patient_uid = uidOf('patient:delphine-arcaro')
  const waiting = () => unreadPatients(world, personUid('joseph')).referrals
  const levelFor = async (person: string) =>
    (await ask(person, 'get-patient', { patient_uid: [patient_uid] })).data?.[0]?.level
  expect(waiting()).toEqual([patient_uid])
  expect(await levelFor('amelia')).toBe('PRIMARY')

  expect(await ask('hana', 'accept-refer-patient', { patient_uid })).toEqual({})
  // The first to accept becomes the primary carer and the former one keeps VIEW_EXTRA. Joseph gets
  // undefined because get-patient returns an empty list for a card he may not open.
  expect(await Promise.all(['hana', 'amelia', 'joseph'].map(levelFor))).toEqual([
    'PRIMARY',
    'VIEW_EXTRA',
    undefined,
  ])
  expect(waiting()).toEqual([])
  expect(told('joseph', 'patient-retract')).toEqual([patient_uid])
  expect(told('amelia', 'patient-retract')).toEqual([])
  expect(await ask('joseph', 'accept-refer-patient', { patient_uid })).toHaveProperty('error')
})

it('stores the provider of the chosen place, and removes it when none is chosen', async () => {
  const { world, ask } = testHospital()
  const patient_uid = uidOf('patient:percival-okonjo')
  const provider = () => world.patients.get(patient_uid)!.card.provider
  const mloc_uid = uidOf('place:chest-clinic')
  const send = (provider: { mloc_uid: string } | null) => {
    const referralObj = { user_uids: [personUid('tom')], priority: 'NORMAL' as const, provider }
    return ask('amelia', 'refer-patient', { patient_uid, referralObj })
  }

  // Only the uid is sent; the number and label must come from amelia's own places.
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

it('counts the patients that are shared with an organisation, and retracts no card from its members', async () => {
  const { ask, told } = testHospital()
  const share = { patient_uid: uidOf('patient:harold-finchley'), org_uid: uidOf('org:harbourside') }
  const count = () => (told('esther', 'org-push').at(-1) as { org_patients_count: number }).org_patients_count
  await ask('amelia', 'update-patient-org', share)
  // An undefined org_uid keeps the organisation set by the first request, which left the card
  // unavailable, so this one only opens it.
  await ask('amelia', 'update-patient-org', { ...share, org_uid: undefined, org_available: true })
  const shared = count()
  await ask('amelia', 'update-patient-org', { ...share, org_uid: undefined, org_available: false })
  expect(count()).toBe(shared - 1)
  expect(told('hana', 'patient-retract')).toEqual([])
})
