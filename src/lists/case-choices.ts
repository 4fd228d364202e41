import { wordSearch } from '@/core/list'
import type { CaseFilters } from '@/core/protocol/cases'
import { caseNumber } from '@/core/records/case-label'
import type { CaseRecord } from '@/core/records/cases'
import type { Root } from '@/core/root'
import { searchable } from '@/core/text'
import type { ListFilter } from './list-filters'
import { perRecord } from './per-record'

/** The fields of a case that the choices test. */
const factsOf = perRecord((one: CaseRecord, root: Root) => ({
  case_key: one.case_key,
  isClosed: one.state === 'CLOSED',
  isClaimed: !!one.claimed_by,
  /** Whether the user claimed the case for the team that received it. */
  isMine: one.claimed_by === root.userObj.user_uid && one.claimed_from_team === one.team_uid,
  category: one.category_uid,
  labels: one.labels.map(({ label }) => label),
}))

type CaseFacts = ReturnType<typeof factsOf>

/** A choice by which a list of cases can be filtered. */
interface CaseChoice {
  /** The filters for the server. The default state is open. */
  query: Omit<CaseFilters, 'olderThan' | 'searchString'>
  /** Whether a known case matches. Cases in another state are already left out. */
  test(one: CaseFacts, unread: ReadonlySet<string>): boolean
}

/** The choices that a list always offers, by slug. */
export type CaseChoices = Record<string, CaseChoice & { text: string; icon: string }>

const everything: CaseChoice = { query: {}, test: () => true }

const claimedByMe = {
  text: 'My Cases',
  icon: 'icon-star',
  query: { claimed: true, claimedByUser: true },
  test: ({ isMine }) => isMine,
} satisfies CaseChoices[string]

const closed = {
  text: 'Closed',
  icon: 'icon-cancel',
  query: { state: ['CLOSED'] },
  test: () => true,
} satisfies CaseChoices[string]

/** The choices for cases that the user sent. */
export const sentChoices = {
  CLAIMED: {
    text: 'Active',
    icon: 'icon-star',
    query: { claimed: true },
    test: ({ isClaimed }) => isClaimed,
  },
  UNCLAIMED: {
    text: 'Pending',
    icon: 'icon-clock',
    query: { claimed: false },
    test: ({ isClaimed }) => !isClaimed,
  },
  CLOSED: closed,
} satisfies CaseChoices

/** The choices for cases that the user received or claimed for a team. */
export const inboxChoices = {
  MY_CLAIMED: claimedByMe,
  SENT_TO_ME: {
    text: 'Sent to Me',
    icon: 'icon-tick-circle',
    query: { teamOrclaimd: false },
    test: ({ isMine }) => !isMine,
  },
  CLOSED: closed,
} satisfies CaseChoices

/** The choices for the cases of a team. */
export const teamChoices = {
  MY_CLAIMED: claimedByMe,
  UNREAD: {
    text: 'Unread',
    icon: 'icon-star',
    query: { unread: true },
    test: ({ case_key }, unread) => unread.has(case_key),
  },
  CLAIMED: {
    text: 'Claimed',
    icon: 'icon-tick-circle',
    query: { claimed: true, claimedByOtherUser: true },
    test: ({ isClaimed, isMine }) => isClaimed && !isMine,
  },
  UNCLAIMED: {
    text: 'Unclaimed',
    icon: 'icon-alert-circle',
    query: { claimed: false },
    test: ({ isClaimed }) => !isClaimed,
  },
  CLOSED: closed,
} satisfies CaseChoices

/** Gives the choice that a filter is set to: one of the list's own, or a category or label of the team. */
export function choiceOf(choices: CaseChoices, { selectFilter }: ListFilter): CaseChoice {
  const { slug, isTag, isCategory } = selectFilter ?? {}
  if (!slug) return everything
  if (isTag) return { query: { label: slug }, test: ({ labels }) => labels.includes(slug) }
  if (isCategory) return { query: { category_uid: slug }, test: ({ category }) => category === slug }
  return choices[slug]!
}

/** Gives the filters for the server. */
export const filtersOf = (choices: CaseChoices, filter: ListFilter): Omit<CaseFilters, 'olderThan'> => ({
  state: ['OPEN'],
  ...choiceOf(choices, filter).query,
  ...(filter.textFind && { searchString: filter.textFind }),
})

/** Gives a function that tells whether a known case matches the choice. The search text is ignored. */
export function choosing(
  root: Root,
  choices: CaseChoices,
  filter: ListFilter,
  unread: ReadonlySet<string> = new Set(),
) {
  const { query, test } = choiceOf(choices, filter)
  return (one: CaseRecord): boolean => {
    const facts = factsOf(one, root)
    return facts.isClosed === !!query.state?.includes('CLOSED') && test(facts, unread)
  }
}

const textOf = perRecord((one: CaseRecord, root: Root) => {
  const { subject, team_uid, case_id, claimed_by, user_uid, patient_uid, s_identifiers, team_name } = one
  return searchable(
    [
      subject,
      team_uid && caseNumber(root.knownTeam(team_uid), case_id),
      claimed_by && root.knownUser(claimed_by).fullName,
      user_uid && root.knownUser(user_uid).fullName,
      patient_uid && root.knownPatient(patient_uid).fullName,
      ...factsOf(one, root).labels,
      s_identifiers,
      team_name,
    ].join(' '),
  )
})

/** Gives the cases that match the choice and the search text. */
export function filterCases(
  root: Root,
  cases: CaseRecord[],
  choices: CaseChoices,
  filter: ListFilter,
  unread?: ReadonlySet<string>,
): CaseRecord[] {
  const isChosen = choosing(root, choices, filter, unread)
  const isFound = wordSearch(filter.textFind)
  return cases.filter((one) => isChosen(one) && (!filter.textFind || isFound(textOf(one, root))))
}
