/*
 * Runs `viewCase` on a stubbed root and compares the status, place and path it gives to the user
 * `me`. A table row supplies the fields laid over a default case record and the keys under which
 * the case was sent. The order of the keys matters, because `viewCase` looks up the first one
 * before it decides whose view applies.
 */
import { expect, it } from 'vitest'
import type { Root } from '@/core/root'
import { viewCase } from './case-view'

const root = (record: object) => {
  const teams = ['icu', 'ward', 'pharmacy'].map((team_uid) => ({
    team_uid,
    name: team_uid,
    case_prefix: team_uid.slice(0, 1).toUpperCase(),
  }))
  return {
    userObj: { user_uid: 'me' },
    myTeams: teams.slice(0, 2),
    // Membership is granted for any team passed in, so `myTeams`, which lacks `pharmacy`, decides
    // which keys count as the user's own.
    _teamIsMember: () => true,
    knownTeam: (uid: string) => teams.find(({ team_uid }) => team_uid === uid),
    knownCase: (case_key: string) => {
      const [team_uid, case_id] = case_key.split(':')
      // `record` is spread last so that a row can override the defaults. The key `ward:3` gives
      // team `ward` and number 3.
      return { case_key, team_uid, case_id: Number(case_id), group_uid: 'g', priority: 'URGENT', ...record }
    },
  } as unknown as Root
}

it.each([
  ['creator, waiting', { user_uid: 'me' }, ['pharmacy:1'], 'Pending', 'pharmacy', '/cases/g'],
  [
    'creator, claimed',
    { user_uid: 'me', claimed_by: 'tom', claimed_from_team: 'ward' },
    ['icu:1', 'ward:2'],
    'Active',
    'W0002: ward',
    '/cases/g',
  ],
  ['claimer', { claimed_by: 'me' }, ['icu:7'], 'My Case', 'I0007: icu', '/teams/icu/case/7'],
  ['one team', {}, ['pharmacy:1', 'ward:3'], 'Unclaimed', 'W0003: ward', '/teams/ward/case/3'],
  ['closed', { state: 'CLOSED' }, ['ward:3'], 'Closed', 'W0003: ward', '/teams/ward/case/3'],
  ['two teams', {}, ['icu:1', 'ward:3'], 'Unclaimed', 'icu', undefined],
  ['user without access', {}, ['pharmacy:1'], 'Unclaimed', 'pharmacy', undefined],
])('shows a case in the results (%s)', (_, record, keys, text, place, path) => {
  const view = viewCase(root(record), keys)
  expect([view.status.text, view.place, view.path]).toEqual([text, place, path])
  // The priority is kept just while the case is neither claimed nor closed.
  expect(view.status.priority).toBe(['Pending', 'Unclaimed'].includes(text) ? 'URGENT' : null)
  if (_ === 'two teams')
    expect(view.teams).toEqual([
      { number: 'I0001', path: '/teams/icu/case/1' },
      { number: 'W0003', path: '/teams/ward/case/3' },
    ])
})
