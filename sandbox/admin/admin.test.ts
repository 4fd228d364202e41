/*
 * Tests the staff console through requests to a test hospital: which staff member may ask for
 * what, how an organisation's features reach a member, and how deleting and restoring an account
 * show in the staff search.
 */
import { expect, it } from 'vitest'
import type { OwnUser } from '../../src/core/records/own-user'
import { personUid } from '../account/people'
import { testHospital } from '../test-hospital'
import { uidOf } from '../uid'

// The help message needs both a staff level and the help account itself, so petra is refused it
// although she may search users.
it.each([
  ['petra', 'admin-search-users', true],
  ['dev', 'admin-search-users', true],
  ['sally', 'admin-search-users', false],
  ['sally', 'admin-user-activity', true],
  ['petra', 'admin-get-random-stuff', false],
  ['petra', 'admin-get-help-message', false],
  ['zozi', 'admin-get-help-message', true],
  ['amelia', 'admin-user-activity', false],
] as const)('%s asks for %s: %s', async (person, name, isAllowed) => {
  // One payload serves all the requests, hence the cast; only the presence of an error is judged.
  const reply = await testHospital().ask(person, name, { searchText: '' } as never)
  expect(!reply.error).toBe(isAllowed)
})

it('pushes changed features to the members of an organisation', async () => {
  const { ask, told } = testHospital()
  const entity = { entity_type: 'org' as const, entity_id: uidOf('org:harbourside') }
  // Reads the latest update-user pushed to tom, so the test fails if the change is stored but not
  // pushed.
  const features = () =>
    (told('tom', 'update-user').at(-1) as OwnUser).features!.map(({ identifier }) => identifier)
  await ask('petra', 'admin-add-features', { ...entity, features: ['FOCUS_MODE'] })
  expect(features()).toContain('FOCUS_MODE')
  await ask('petra', 'admin-remove-features', { ...entity, features: ['FOCUS_MODE'] })
  expect(features()).not.toContain('FOCUS_MODE')
})

it('shows deleted accounts to the staff and restores them', async () => {
  const { ask } = testHospital()
  const user = { user_uid: personUid('gareth') }
  const state = async () => {
    const { data } = await ask('petra', 'admin-search-users', { searchText: 'gareth' })
    return data!.map(({ deleted, deactivated }) => [deleted, deactivated])
  }
  await ask('petra', 'admin-delete-user', user)
  // Deleting sets both flags, and restoring has to clear both.
  expect(await state()).toEqual([[true, true]])
  await ask('petra', 'admin-restore-user', user)
  expect(await state()).toEqual([[false, false]])
})
