import { wordSearch } from '@/core/list'
import type { CaseFilters } from '@/core/protocol/cases'
import { caseNumber } from '@/core/records/case-label'
import type { CaseRecord } from '@/core/records/cases'
import type { Root } from '@/core/root'
import { searchable } from '@/core/text'
import type { ListFilter } from './list-filters'
import { perRecord } from './per-record'

/** What the choices ask about a case. */
const factsOf = perRecord((one: CaseRecord, root: Root) => ({
  case_key: one.case_key,
  isClosed: one.state === 'CLOSED',
  isClaimed: !!one.claimed_by,
  /** The user claimed it for the team that it came to. */
  isMine: one.claimed_by === root.userObj.user_uid && one.claimed_from_team === one.team_uid,
  category: one.category_uid,
  labels: one.labels.map(({ label }) => label),
}))

type CaseFacts = ReturnType<typeof factsOf>

/** What a list of cases can be narrowed to. */
interface CaseChoice {
  /** What the server is asked for; open cases, unless it says otherwise. */
  query: Omit<CaseFilters, 'olderThan' | 'searchString'>
  /** Which of the known cases are meant, among those in the same state. */
  test(one: CaseFacts, unread: ReadonlySet<string>): boolean
}

/** Those that a list always offers, by the words that their pills are known by. */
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

/** Of the cases that the user sent. */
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

/** Of what came to the user, and what the user claimed for a team. */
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

/** Of the cases of one team. */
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

/** What a filter is set to: one of the list's own choices, or a category or label of the team. */
export function choiceOf(choices: CaseChoices, { selectFilter }: ListFilter): CaseChoice {
  const { slug, isTag, isCategory } = selectFilter ?? {}
  if (!slug) return everything
  if (isTag) return { query: { label: slug }, test: ({ labels }) => labels.includes(slug) }
  if (isCategory) return { query: { category_uid: slug }, test: ({ category }) => category === slug }
  return choices[slug]!
}

/** What the server is asked for. */
export const filtersOf = (choices: CaseChoices, filter: ListFilter): Omit<CaseFilters, 'olderThan'> => ({
  state: ['OPEN'],
  ...choiceOf(choices, filter).query,
  ...(filter.textFind && { searchString: filter.textFind }),
})

/** Whether a known case is meant, whatever text is searched. */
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

/** The cases that a team's members see under the filter. */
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
