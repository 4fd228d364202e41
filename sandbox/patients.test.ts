import { expect, it } from 'vitest'
import type { PatientRequests } from '../src/core/protocol/patients'
import { createWorld } from './create-world'
import { unreadPatients } from './patient-records'
import { patientsHandlers } from './patients'
import { personUid } from './people'
import { uidOf } from './uid'

const setUp = () => {
  const pushes: { to: string[]; event: string }[] = []
  const world = createWorld({
    push: (to, event) => void pushes.push({ to: [...to], event }),
    endSessions: () => {},
    now: () => Date.now(),
    tell: () => {},
  })
  const handlers = patientsHandlers(world)
  const ask = <N extends keyof PatientRequests>(name: N, data: PatientRequests[N]['data'], person: string) =>
    handlers[name](data, { uid: personUid(person), token: '' })
  const told = (event: string) => pushes.filter((push) => push.event === event).flatMap((push) => push.to)
  return { world, ask, told }
}

it('lets a referral wait for the first who accepts it', async () => {
  const { world, ask, told } = setUp()
  const patient_uid = uidOf('patient:delphine-arcaro')
  const waiting = () => unreadPatients(world, personUid('joseph')).referrals
  const levelFor = async (person: string) =>
    (await ask('get-patient', { patient_uid: [patient_uid] }, person)).data?.[0]?.level
  expect(waiting()).toEqual([patient_uid])
  expect(await levelFor('amelia')).toBe('PRIMARY')

  expect(await ask('accept-refer-patient', { patient_uid }, 'hana')).toEqual({})
  expect(await Promise.all(['hana', 'amelia', 'joseph'].map(levelFor))).toEqual([
    'PRIMARY',
    'VIEW_EXTRA',
    undefined,
  ])
  expect(waiting()).toEqual([])
  expect(told('patient-retract')).toEqual([personUid('joseph')])
  expect(await ask('accept-refer-patient', { patient_uid }, 'joseph')).toHaveProperty('error')
})
