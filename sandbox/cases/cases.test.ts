/*
 * Tests the case requests from the outside: a test builds its own hospital, sends requests with
 * `ask` in the name of a person, and reads with `told` what was pushed to somebody. The expected
 * values come from the seeded cases, so a change to the stories can break them.
 */
import { expect, it } from 'vitest'
import { unreadCases } from './case-lists'
import { personUid } from '../account/people'
import { testHospital } from '../test-hospital'
import { uidOf } from '../uid'

const icu = uidOf('team:icu-outreach')
/**
 * Seeded open and unclaimed, with Priya as its creator.
 */
const bed12 = { team_uid: icu, case_id: 118 }

it('begins with five unread cases for Amelia and a team that fills many pages', () => {
  const { world, ask } = testHospital()
  const { cases, teamCases } = unreadCases(world, personUid('amelia'))
  // The set counts a case that is in both lists once.
  const incoming = new Set([...cases.incomingMyCases, ...teamCases.claimed])
  expect(cases.all.length + incoming.size + cases.incomingSendToMe.length).toBe(5)
  const page = ask('amelia', 'get-case-objs', {
    team_uid: uidOf('team:respiratory'),
    filters: { state: ['OPEN'] },
  })
  // The formula for this team alone leaves 133 cases open, far more than one page of 20.
  expect(page).toMatchObject({ hasMore: true, data: { length: 20 } })
})

it('shows a claim to the whole team, and ends it when the claimer leaves the team', () => {
  const { ask, told } = testHospital()
  // Hana is not in the team, so she gets the same answer as for a case that does not exist.
  expect(ask('hana', 'team-claim-case', bed12)).toHaveProperty('error')
  expect(ask('tom', 'team-claim-case', bed12)).toEqual({})
  for (const person of ['tom', 'amelia', 'priya'])
    expect(told(person, 'case-push')).toMatchObject([
      [{ claimed_by: personUid('tom'), claimed_from_team: icu }],
    ])
  expect(told('hana', 'case-push')).toEqual([])
  expect(told('priya', 'new-chat-message').at(-1)).toMatchObject({ body: { type: 'CLAIM_CASE' } })

  expect(
    ask('amelia', 'team-change-level', { team_uid: icu, user_uids: [personUid('tom')], level: 'REMOVED' }),
  ).toEqual({})
  // The claim ends for the remaining members as well, not just for Tom.
  expect(told('amelia', 'case-push').at(-1)).toMatchObject([{ claimed_by: null }])
  expect(told('tom', 'team-push').at(-1)).toMatchObject({ team_uid: icu })
  expect(ask('tom', 'team-claim-case', bed12)).toHaveProperty('error')
  expect(ask('tom', 'get-case-objs', { case_keys: [`${icu}:118`] })).toEqual({ data: [] })
})

it('refuses a claim right after another one, and names the claimer', () => {
  const { ask } = testHospital()
  expect(ask('tom', 'team-claim-case', bed12)).toEqual({})
  // The push of the first claim started the two seconds in which another person's claim is
  // refused.
  expect(ask('priya', 'team-claim-case', bed12)).toEqual({ error: 'Tom Aldridge has claimed this case' })
})

it("merges the creator's answers into the identifiers, and refuses invalid values", () => {
  const { world, ask } = testHospital()
  const { group_uid } = world.cases.get(`${icu}:118`)!
  // With `patch` the values are merged into the list; without it they replace the list.
  const save = (value: string, patch: boolean) =>
    ask('priya', 'chat-group-update-identifiers', {
      group_uid,
      identifiers: [{ uid: uidOf('MRN'), label: 'MRN', value, adv: { pattern: '^\\d+$' } }],
      identifiers_config: patch ? { patch } : { required: 'warn' },
    })
  const values = () => world.cases.get(`${icu}:118`)!.identifiers.map(({ value }) => value)
  const problem = { uid: uidOf('MRN'), message: expect.any(String) }
  // The errors sit in `idsErrors` for a patch, but directly in `errors` otherwise.
  expect(save('seven', true)).toMatchObject({ errors: { idsErrors: [problem] } })
  expect(save('seven', false)).toMatchObject({ errors: [problem] })
  expect(save('7', true)).toEqual({})
  // The patch keeps the bed, which the full save below drops.
  expect(values()).toEqual(['7', '7B 12'])
  expect(save('8', false)).toEqual({})
  expect(values()).toEqual(['8'])
})

it('keeps the conversation for the creator when no team has the case, and lets them forward it', () => {
  const { world, ask, told } = testHospital()
  const { team_uid, case_id, case_key, group_uid } = [...world.cases.values()].find(
    (one) => one.subject === 'Bed 2: fluid before the transfer',
  )!
  // A function, because the latest push is needed twice: after the removal and after the
  // forwarding.
  const group = () => told('amelia', 'new-chat-group').at(-1)
  expect(ask('amelia', 'team-remove-case', { team_uid, group_uid })).toEqual({})
  expect(group()).toMatchObject({ group_uid, case_keys: [], last_known_case_key: case_key })
  // The four are the opening, the claim, Leila's reply and the log of the removal.
  expect(ask('amelia', 'chat-history', { group_uid })).toMatchObject({ data: { length: 4 } })
  const open = { cases: true, filters: { state: ['OPEN' as const], createdByUser: true } }
  expect(ask('amelia', 'my-chat-groups', open)).toMatchObject({
    data: expect.arrayContaining([expect.objectContaining({ group_uid })]),
  })

  const share = { team_uid, case_id, new_team_uids: [icu], new_user_uids: [] }
  // Leila could see the case only through her team, which no longer has it. Amelia still can as
  // its creator.
  expect(ask('leila', 'team-share-case', share)).toHaveProperty('error')
  expect(ask('amelia', 'team-share-case', share)).toEqual({})
  expect(group()).toMatchObject({ group_uid, case_keys: [expect.stringContaining(icu)] })
})
