/*
 * Checks the rules for changing levels, the visibility of patients who are not shared, and what
 * follows when a member leaves. Each test builds its own hospital from the seeds and sends
 * requests as a named person, so names, levels and cards in the seeds are part of what is tested.
 */
import { expect, it } from 'vitest'
import type { OrgLevel } from '../../src/core/records/orgs'
import { personUid } from '../account/people'
import { testHospital } from '../test-hospital'
import { uidOf } from '../uid'

/**
 * Must be built from the same text as in seedOrgs, or the organisation is not found.
 */
const org_uid = uidOf('org:harbourside')
const imaging = uidOf('org:northside-imaging')

// Each row holds the title, who asks, whose level changes, the organisation, the new level and
// whether the change should succeed.
it.each<[string, string, string, string, OrgLevel, boolean]>([
  ['its last admin stays', 'yuki', 'yuki', imaging, 'MEMBER', false],
  ['its default admin stays', 'amelia', 'esther', org_uid, 'REMOVED', false],
  ['an admin takes a member out', 'amelia', 'tom', org_uid, 'REMOVED', true],
  ['members cannot remove each other', 'tom', 'priya', org_uid, 'REMOVED', false],
  [
    'no user is invited before it is approved',
    'imogen',
    'ada',
    uidOf('org:hillside'),
    'PENDING_INVITE',
    false,
  ],
])('%s', (_, asker, person, uid, level, isDone) => {
  // A new hospital for each row, so the member taken out in one row is still there in the next.
  const { ask } = testHospital()
  const change = { org_uids: [uid], user_uids: [personUid(person)], level }
  const { error } = ask(asker, 'org-change-level', change) as { error?: string }
  expect(!error).toBe(isDone)
})

it('lists patients that are not shared only for their carers', async () => {
  const { ask } = testHospital()
  const shared = async (person: string) => {
    // The handler returns 5 rows by default, so a higher limit keeps the expected rows from
    // falling on a later page.
    const { data = [] } = await ask(person, 'org-patients', { org_uid, opts: { limit: 100 } })
    return new Set(data.map(({ shared_with_org }) => shared_with_org))
  }
  // This patient's seed card has no organisation. The request gives it one without sharing the
  // card, which yields the row marked false.
  await ask('amelia', 'update-patient-org', { patient_uid: uidOf('patient:harold-finchley'), org_uid })
  expect(await shared('amelia')).toEqual(new Set([true, false]))
  // The second person is an admin of the organisation but has no part in this patient's care, so
  // the role alone does not reveal the row.
  expect(await shared('esther')).toEqual(new Set([true]))
})

it('removes a member who leaves from the teams and their cases too', () => {
  const { world, ask, told } = testHospital()
  const [team_uid, case_id] = [uidOf('team:icu-outreach'), 118]
  // The case has to be claimed first, or the check for null below would prove nothing.
  expect(ask('tom', 'team-claim-case', { team_uid, case_id })).toEqual({})
  const opts = { removeFromOrgTeams: true }
  expect(ask('tom', 'org-change-level', { org_uids: [org_uid], level: 'REMOVED', opts })).toEqual({})
  expect(world.cases.get(`${team_uid}:${case_id}`)).toMatchObject({ claimed_by: null })
  // Looks at the last push only, because earlier requests may have caused some with the teams
  // still in them.
  expect(told('tom', 'update-unreads').at(-1)).toMatchObject({ teams: [], teamCases: { all: [] } })
})
