import { wordSearch } from '@/core/list'
import type { MainRoot, Root } from '@/core/root'
import type { CaseThread } from '@/core/store/chat-lists'
import { searchable } from '@/core/text'
import { useRoot } from '@/core/root'
import { choosing, filtersOf, sentChoices } from '@/lists/case-choices'
import { useEndlessList } from '@/lists/endless-list'
import { perRecord } from '@/lists/per-record'
import { caseNumber } from '@/core/records/case-label'
import { caseOfThread } from '../context'
import { lookAtClosed } from './new-user'

const listedCase = perRecord((thread: CaseThread) => {
  const one = caseOfThread(thread)
  return one?.subject && !thread.isArchived ? one : undefined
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

/** Gives the conversations about the user's own cases that match the filter, newest message first. */
function filterSent(root: MainRoot): CaseThread[] {
  const filter = root.casesFilterObj
  const isChosen = choosing(root, sentChoices, filter)
  const isFound = wordSearch(filter.textFind)
  return root.caseThreads.filter((thread) => {
    const one = listedCase(thread)
    return !!one && isChosen(one) && (!filter.textFind || isFound(textOf(thread, root)))
  })
}

export function useSentCases() {
  const root = useRoot<MainRoot>()
  return useEndlessList({
    records: () => filterSent(root),
    keyOf: (thread) => thread.group_uid,
    filter: () => root.casesFilterObj,
    async load({ olderThan }, options) {
      const filters = { ...filtersOf(sentChoices, root.casesFilterObj), createdByUser: true, olderThan }
      const page = await root.getMyCaseGroups({ filters }, options)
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
