import { expect, test } from 'vitest'
import { caseLabel } from './case-label'

const me = { userObj: { user_uid: 'me' } }

test.each([
  ['closed', { state: 'CLOSED', claimed_by: 'me' }, [undefined, undefined], 'case-label--CLOSED'],
  ['unclaimed', {}, ['Pending', 'Unclaimed'], 'case-label--UNCLAIMED'],
  [
    'mine',
    { claimed_by: 'me', claimed_from_team: 'team' },
    ['My Case', 'My Case'],
    'case-label--MY_CASE case-label--CLAIMED',
  ],
  ['theirs', { claimed_by: 'them', claimed_from_team: 'team' }, ['Active', 'Claimed'], 'case-label--CLAIMED'],
  [
    'mine from another team',
    { claimed_by: 'me', claimed_from_team: 'other' },
    ['Active', 'Claimed'],
    'case-label--CLAIMED case-label--CLAIMED_BY_OTHER',
  ],
])('the badge of a case that is %s', (_, fields, texts, classes) => {
  const record = { state: 'OPEN', claimed_by: null, claimed_from_team: null, ...fields } as never
  const badges = [false, true].map((inTeam) => caseLabel(record, { team_uid: 'team' }, me, inTeam))
  expect(badges.map((badge) => badge.text)).toEqual(texts)
  expect(badges[0]!.class).toBe(classes)
})
