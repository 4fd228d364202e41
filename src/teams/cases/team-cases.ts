import { computed, toRaw, watch } from 'vue'
import type { CaseCursor, CaseSort } from '@/core/protocol/cases'
import type { CaseRecord } from '@/core/records/cases'
import type { KnownTeam } from '@/core/records/teams'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { choiceOf, filterCases, filtersOf, teamChoices } from '@/lists/case-choices'
import type { PageStart } from '@/lists/endless-list'
import { useEndlessList } from '@/lists/endless-list'

export interface TeamCasesPaging {
  /** Nothing: the newest case first. */
  sort: () => CaseSort | undefined
  /** How a page is asked for: behind the last case, unless it says otherwise. */
  paging?: (from: PageStart<CaseCursor>) => { limit: number; offset: number }
}

/** The cases of a team that its filter leaves, in the order that the screen wants. */
export function useTeamCases(teamObj: () => KnownTeam, { sort, paging }: TeamCasesPaging) {
  const root = useRoot<MainRoot>()
  const filter = () => root.teamCasesFilterObj
  const isUnreadOnly = () => choiceOf(teamChoices, filter()) === teamChoices.UNREAD
  const unread = computed(() => new Set(root.getTeamCasesUnread(teamObj().team_uid)))

  const sorted = computed(() => {
    const { by = 'date_created', order = 'DESC' } = sort() ?? {}
    const sign = order === 'ASC' ? 1 : -1
    // Among cases of the same weight the newest is first, whichever way they stand.
    const signOfTies = by === 'last_message_timestamp' ? sign : -1
    return teamObj()
      .cases.map((one) => ({ one, place: one[by] ?? 0, created: toRaw(one).date_created ?? 0 }))
      .sort((a, b) => sign * (a.place - b.place) || signOfTies * (a.created - b.created))
      .map(({ one }) => one)
  })

  const list = useEndlessList<CaseRecord, CaseCursor>({
    records: () => filterCases(root, sorted.value, teamChoices, filter(), unread.value),
    keyOf: (one) => one.case_key,
    filter,
    order() {
      const { by = '', order = '' } = sort() ?? {}
      return by + order
    },
    load(from, options) {
      const { team_uid, case_prefix } = teamObj()
      const query = { team_uid, case_prefix, sort: sort() }
      return paging
        ? root.getMyTeamCases(
            { ...query, filters: filtersOf(teamChoices, filter()), paging: paging(from) },
            // What a known page held may stand elsewhere by now.
            { forceFetch: true },
          )
        : root.getMyTeamCases(
            { ...query, filters: { ...filtersOf(teamChoices, filter()), olderThan: from.olderThan } },
            options,
          )
    },
    isNumbered: !!paging,
    isGapless: true,
    refetch: (keys) => root.getKnownCase(keys),
  })

  /** Whether there is something to filter; until the server has said that there is nothing, there may be. */
  const hasCases = computed(() => {
    const { textFind, selectFilter } = filter()
    return list.end !== 'empty' || !!textFind || !!selectFilter?.slug || teamObj().cases.length > 0
  })

  // The choice is offered only while there is something unread.
  watch(
    () => isUnreadOnly() && !unread.value.size,
    (isDone) => isDone && (root.teamCasesFilterObj = { ...filter(), selectFilter: null }),
    { immediate: true },
  )
  return { list, unread, hasCases }
}
