import { computed, watch } from 'vue'
import type { TeamCasesQuery } from '@/core/protocol/cases'
import type { CaseRecord } from '@/core/records/cases'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { choiceOf, filterCases, filtersOf, inboxChoices } from '@/lists/case-choices'
import { useEndlessList } from '@/lists/endless-list'
import type { ListFilter } from '@/lists/list-filters'
import { perRecord } from '@/lists/per-record'

/** Gives the query for the server. */
function queryOf(root: MainRoot, filter: ListFilter, byRecent: boolean): TeamCasesQuery {
  const team_uid = root.userObj.individual_team_uid
  const { teamOrclaimd = true, ...filters } = filtersOf(inboxChoices, filter)
  const sort = byRecent ? ({ by: 'last_message_timestamp', order: 'desc' } as const) : undefined
  // Without a team the server would list the cases of all the user's teams.
  if (filters.claimedByUser || !team_uid)
    return { filters: { ...filters, ...inboxChoices.MY_CLAIMED.query }, sort }
  return {
    team_uid,
    case_prefix: root.knownTeam(team_uid).case_prefix,
    filters: { ...filters, teamOrclaimd },
    sort,
  }
}

const placeOf = perRecord((one: CaseRecord) => ({
  isClaimed: !!one.claimed_by,
  created: one.date_created ?? 0,
  touched: one.last_message_timestamp ?? 0,
}))

/** The cases that the user has received or claimed for a team. */
export function useInboxCases(byRecent: () => boolean) {
  const root = useRoot<MainRoot>()
  const filter = () => root.claimedAndIncomingCasesFilterObj

  const sorted = computed(() => {
    const isUnclaimedFirst = !byRecent() && choiceOf(inboxChoices, filter()) === inboxChoices.SENT_TO_ME
    const entries = root.myClaimedAndIncomingCases.map((one) => ({ one, ...placeOf(one) }))
    return entries
      .sort(
        (a, b) =>
          (byRecent() ? b.touched - a.touched : 0) ||
          (isUnclaimedFirst ? Number(a.isClaimed) - Number(b.isClaimed) : 0) ||
          b.created - a.created,
      )
      .map(({ one }) => one)
  })

  const list = useEndlessList({
    records: () => filterCases(root, sorted.value, inboxChoices, filter()),
    keyOf: (one) => one.case_key,
    filter,
    order: () => (byRecent() ? 'recent' : ''),
    load({ olderThan }, options) {
      // Loads the labels that the filter offers.
      if (!root.wsReady('team-case-labels')) void root.getTeamLabels()
      const query = queryOf(root, filter(), byRecent())
      return root.getMyTeamCases({ ...query, filters: { ...query.filters, olderThan } }, options)
    },
    isGapless: true,
    refetch: (keys) => root.getKnownCase(keys),
  })

  // The server creates the user's own team with the first case that is sent to the user.
  watch(
    () => root.userObj.individual_team_uid,
    () => list.reload(),
  )
  return list
}
