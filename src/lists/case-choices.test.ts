import { expect, test } from 'vitest'
import type { CaseRecord } from '@/core/records/cases'
import { Cases } from '@/core/records/cases'
import type { Root } from '@/core/root'
import type { CaseChoices } from './case-choices'
import { filterCases, inboxChoices, teamChoices } from './case-choices'
import type { FilterPill } from './filter-pills'

const root = {
  userObj: { user_uid: 'me' },
  knownTeam: () => ({ case_prefix: 'ICU' }),
  knownUser: (fullName: string) => ({ fullName }),
} as unknown as Root

const cases = Object.entries<Partial<CaseRecord>>({
  waiting: {},
  labelled: { labels: [{ label: 'CLOSED' }] as CaseRecord['labels'] },
  mine: { claimed_by: 'me', claimed_from_team: 'icu', category_uid: 'beds' },
  elsewhere: { claimed_by: 'me', claimed_from_team: 'ward' },
  closed: { claimed_by: 'me', claimed_from_team: 'icu', state: 'CLOSED', category_uid: 'beds' },
}).map(([subject, one]) => ({
  ...Cases([]).get(subject, true),
  subject,
  team_uid: 'icu',
  team_name: 'Intensive Care',
  state: 'OPEN' as const,
  ...one,
}))

const left = (choices: CaseChoices, pill: Partial<FilterPill> | null, textFind: string | null = null) =>
  filterCases(
    root,
    cases,
    choices,
    { textFind, selectFilter: pill && { text: '', ...pill } },
    new Set(['mine', 'closed']),
  )
    .map(({ subject }) => subject)
    .join(' ')

test.each<[CaseChoices, Partial<FilterPill> | null, string]>([
  [teamChoices, null, 'waiting labelled mine elsewhere'],
  [teamChoices, { slug: 'MY_CLAIMED' }, 'mine'],
  [teamChoices, { slug: 'UNREAD' }, 'mine'],
  [teamChoices, { slug: 'CLAIMED' }, 'elsewhere'],
  [teamChoices, { slug: 'UNCLAIMED' }, 'waiting labelled'],
  [teamChoices, { slug: 'CLOSED' }, 'closed'],
  [teamChoices, { slug: 'CLOSED', isTag: true }, 'labelled'],
  [teamChoices, { slug: 'beds', isCategory: true }, 'mine'],
  [inboxChoices, { slug: 'SENT_TO_ME' }, 'waiting labelled elsewhere'],
])('a list of cases shows those that match the choice (%#)', (choices, pill, expected) => {
  expect(left(choices, pill)).toBe(expected)
})

test('a case is found by the name of its team', () => {
  expect(left(teamChoices, null, 'care mine')).toBe('mine')
})
