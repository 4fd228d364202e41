import { computed, watch } from 'vue'
import { wordSearch } from '@/core/list'
import type { CaseFilters, TeamCasesQuery } from '@/core/protocol/cases'
import type { CaseRecord } from '@/core/records/cases'
import type { MainRoot, Root } from '@/core/root'
import { useRoot } from '@/core/root'
import { searchable } from '@/core/text'
import { useEndlessList } from '@/lists/endless-list'
import type { ListFilter } from '@/lists/list-filters'
import { perRecord } from '@/lists/per-record'
import { caseNumber } from '@/core/records/case-label'

/** What the server is asked for. */
function queryOf(root: MainRoot, { textFind, selectFilter }: ListFilter, byRecent: boolean): TeamCasesQuery {
  const { slug, isTag, isCategory } = selectFilter ?? {}
  const team_uid = root.userObj.individual_team_uid
  const filters: CaseFilters = {
    state: [slug === 'CLOSED' ? 'CLOSED' : 'OPEN'],
    ...(textFind && { searchString: textFind }),
  }
  const sort = byRecent ? ({ by: 'last_message_timestamp', order: 'desc' } as const) : undefined
  // Without a team the server would list the cases of all the user's teams.
  if (slug === 'MY_CLAIMED' || !team_uid)
    return { filters: { ...filters, claimed: true, claimedByUser: true }, sort }
  return {
    team_uid,
    case_prefix: root.knownTeam(team_uid).case_prefix,
    filters: {
      ...filters,
      teamOrclaimd: slug !== 'SENT_TO_ME',
      ...(isTag && { label: slug! }),
      ...(isCategory && { category_uid: slug! }),
    },
    sort,
  }
}

const entryOf = perRecord((one: CaseRecord) => ({
  isClosed: one.state === 'CLOSED',
  isClaimed: !!one.claimed_by,
  ownClaimer: one.claimed_from_team === one.team_uid ? one.claimed_by : undefined,
  category: one.category_uid,
  labels: one.labels.map(({ label }) => label),
  created: one.date_created ?? 0,
  touched: one.last_message_timestamp ?? 0,
}))

const textOf = perRecord((one: CaseRecord, root: Root) => {
  const { subject, team_uid, case_id, claimed_by, user_uid, patient_uid, s_identifiers, team_name } = one
  return searchable(
    [
      subject,
      team_uid && caseNumber(root.knownTeam(team_uid), case_id),
      claimed_by && root.knownUser(claimed_by).fullName,
      user_uid && root.knownUser(user_uid).fullName,
      patient_uid && root.knownPatient(patient_uid).fullName,
      ...entryOf(one).labels,
      s_identifiers,
      team_name,
    ].join(' '),
  )
})

/** What came to the user, and what the user claimed for a team. */
export function useInboxCases(byRecent: () => boolean) {
  const root = useRoot<MainRoot>()
  const filter = () => root.claimedAndIncomingCasesFilterObj
  const slug = computed(() => filter().selectFilter?.slug)

  const sorted = computed(() => {
    const isUnclaimedFirst = slug.value === 'SENT_TO_ME' && !byRecent()
    const entries = root.myClaimedAndIncomingCases.map((one) => ({ one, ...entryOf(one) }))
    return entries
      .sort(
        (a, b) =>
          (byRecent() ? b.touched - a.touched : 0) ||
          (isUnclaimedFirst ? Number(a.isClaimed) - Number(b.isClaimed) : 0) ||
          b.created - a.created,
      )
      .map(({ one }) => one)
  })

  function isChosen(one: CaseRecord): boolean {
    const { isTag, isCategory } = filter().selectFilter ?? {}
    const { isClosed, ownClaimer, labels, category } = entryOf(one)
    if (isClosed !== (slug.value === 'CLOSED')) return false
    if (isTag) return labels.includes(slug.value!)
    if (isCategory) return category === slug.value
    const isMine = ownClaimer === root.userObj.user_uid
    return slug.value === 'MY_CLAIMED' ? isMine : slug.value !== 'SENT_TO_ME' || !isMine
  }

  const list = useEndlessList({
    records() {
      const { textFind } = filter()
      const isFound = wordSearch(textFind)
      return sorted.value.filter((one) => isChosen(one) && (!textFind || isFound(textOf(one, root))))
    },
    keyOf: (one) => one.case_key,
    filter,
    order: () => (byRecent() ? 'recent' : ''),
    load({ olderThan }, options) {
      // The filter offers them.
      if (!root.wsReady('team-case-labels')) void root.getTeamLabels()
      const query = queryOf(root, filter(), byRecent())
      return root.getMyTeamCases({ ...query, filters: { ...query.filters, olderThan } }, options)
    },
    isGapless: true,
    refetch: (keys) => root.getKnownCase(keys),
  })

  // The server makes the user's own team with the first case that somebody sends there.
  watch(
    () => root.userObj.individual_team_uid,
    () => list.reload(),
  )
  return list
}
