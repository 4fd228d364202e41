import { wordSearch } from '@/core/list'
import type { ChatGroupFilters } from '@/core/protocol/messages'
import type { MainRoot, Root } from '@/core/root'
import type { CaseThread } from '@/core/store/chat-lists'
import { searchable } from '@/core/text'
import { useRoot } from '@/core/root'
import { useEndlessList } from '@/lists/endless-list'
import type { ListFilter } from '@/lists/list-filters'
import { perRecord } from '@/lists/per-record'
import { caseNumber } from '@/core/records/case-label'
import { caseOfThread } from '../context'
import { lookAtClosed } from './new-user'

/** What the server is asked for. */
const filtersOf = ({ textFind, selectFilter }: ListFilter): ChatGroupFilters => ({
  state: [selectFilter?.slug === 'CLOSED' ? 'CLOSED' : 'OPEN'],
  createdByUser: true,
  ...(selectFilter?.slug === 'CLAIMED' && { claimed: true }),
  ...(selectFilter?.slug === 'UNCLAIMED' && { claimed: false }),
  ...(textFind && { searchString: textFind }),
})

const entryOf = perRecord((thread: CaseThread) => {
  const one = caseOfThread(thread)
  return {
    isListed: !!one?.subject && !thread.isArchived,
    isClosed: one?.state === 'CLOSED',
    isClaimed: !!one?.claimed_by,
  }
})

const textOf = perRecord((thread: CaseThread, root: Root) => {
  const { subject, team_uid, case_id, claimed_by, patient_uid } = caseOfThread(thread)!
  return searchable(
    [
      subject,
      team_uid && caseNumber(root.knownTeam(team_uid), case_id),
      claimed_by && root.knownUser(claimed_by).fullName,
      patient_uid && root.knownPatient(patient_uid).fullName,
    ].join(' '),
  )
})

/** The conversations about the user's own cases that the filter leaves, newest message first. */
function filterSent(root: MainRoot): CaseThread[] {
  const { textFind, selectFilter } = root.casesFilterObj
  const slug = selectFilter?.slug
  const isFound = wordSearch(textFind)
  return root.caseThreads.filter((thread) => {
    const { isListed, isClosed, isClaimed } = entryOf(thread)
    if (!isListed || isClosed !== (slug === 'CLOSED')) return false
    if (slug === 'CLAIMED' ? !isClaimed : slug === 'UNCLAIMED' && isClaimed) return false
    return !textFind || isFound(textOf(thread, root))
  })
}

export function useSentCases() {
  const root = useRoot<MainRoot>()
  return useEndlessList({
    records: () => filterSent(root),
    keyOf: (thread) => thread.group_uid,
    filter: () => root.casesFilterObj,
    async load({ olderThan }, options) {
      const page = await root.getMyCaseGroups(
        { filters: { ...filtersOf(root.casesFilterObj), olderThan } },
        options,
      )
      if (!root.onboardingStatusCases.isDone) void lookAtClosed(root)
      return page
    },
    refetch(uids) {
      const untold = new Set(uids)
      const threads = root.caseThreads.filter(({ group_uid }) => untold.has(group_uid))
      return root.getKnownCase(threads.flatMap(({ case_keys }) => case_keys))
    },
  })
}
