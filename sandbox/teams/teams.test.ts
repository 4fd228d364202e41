/*
 * Sends requests to the handlers in memory and checks both the replies and the pushes that reach
 * other people. Each test builds its own world from the seeds through testHospital, so none
 * depends on another, but they do rely on seeded names, levels and subjects. Within a test the
 * order of the calls matters, since each works on the state that the previous one left.
 */
import { expect, it } from 'vitest'
import { personUid } from '../account/people'
import { testHospital } from '../test-hospital'
import { uidOf } from '../uid'

const icu = uidOf('team:icu-outreach')
const org_uid = uidOf('org:harbourside')

it('keeps an admin in every team, and pushes changes to the admins of its organisation', () => {
  const { ask, told } = testHospital()
  const level = (person: string, level: 'ADMIN_INACTIVE' | 'MEMBER') =>
    ask(person, 'team-change-level', { team_uid: icu, user_uids: [personUid(person)], level })
  // Ingrid and Amelia are the seeded admins of this team. Once Ingrid is inactive, Amelia is the
  // only one left at ADMIN, which is why her own request to become inactive has to fail.
  expect(level('ingrid', 'ADMIN_INACTIVE')).toEqual({})
  expect(level('amelia', 'ADMIN_INACTIVE')).toHaveProperty('error')
  expect(level('amelia', 'MEMBER')).toEqual({})
  expect(told('esther', 'team-push').at(-1)).toMatchObject({ team_uid: icu })
})

it('refuses settings whose feature the organisation lacks, and names the invalid identifiers', () => {
  const { ask } = testHospital()
  const guest = [{ label: 'MRN' }, { label: '' }, { label: 'Bed', required: true }]
  const case_identifiers = { guest, patient: [], standard: [] }
  expect(ask('amelia', 'team-update', { team_uid: icu, case_identifiers })).toMatchObject({
    errors: { case_identifiers: expect.any(String), idsErrors: [1] },
  })
  const imaging = uidOf('team:ultrasound')
  expect(ask('olivia', 'team-update', { team_uid: imaging, powerlist_enabled: true })).toHaveProperty(
    'errors',
  )
})

it('removes the cases of a deleted team, and restores them unclaimed', () => {
  const { world, ask, told } = testHospital()
  // The case is found by its seeded subject; if that text changes, this line throws before
  // anything is tested.
  const { case_key } = [...world.cases.values()].find((one) => one.subject === 'Bed 9: transport home')!
  const team_uid = uidOf('team:discharge-planning')
  ask('esther', 'org-remove-team', { org_uid, team_uid, remove_members: false })
  expect(told('amelia', 'case-push').at(-1)).toMatchObject({ case_key, deleted: true })
  ask('esther', 'org-reactivate-team', { org_uid, team_uid })
  expect(told('amelia', 'case-push').at(-1)).toMatchObject({ case_key, deleted: false, claimed_by: null })
})

it.each([
  ['update-team-user-settings', { team_uid: icu, settings: { notifications: { notify: 'NO' } } }],
  ['update-user-settings', { pause_notifications_timestamp: Date.now() + 60_000 }],
] as const)('a user who has switched notifications off with "%s" gets none', async (name, data) => {
  const { ask, told } = testHospital()
  const write = (key: number) =>
    ask('dmitri', 'send-team-message', { team_uid: icu, message: 'Bed 4 is free', key })
  // One message goes out before the setting changes and one after it. Two team messages but a
  // single direct-notify show that the chat itself still reaches Amelia.
  await write(1)
  await ask('amelia', name, data)
  await write(2)
  expect(told('amelia', 'new-team-message')).toHaveLength(2)
  expect(told('amelia', 'direct-notify')).toHaveLength(1)
})
