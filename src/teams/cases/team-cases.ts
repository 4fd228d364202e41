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
  /** Gives the order; without one the newest case is first. */
  sort: () => CaseSort | undefined
  /** Gives the range of a page by numbers. Without it, a page starts after the last loaded case. */
  paging?: (from: PageStart<CaseCursor>) => { limit: number; offset: number }
}

/** Gives the cases of a team that match its filter, in the order that the screen asks for. */
export function useTeamCases(teamObj: () => KnownTeam, { sort, paging }: TeamCasesPaging) {
  const root = useRoot<MainRoot>()
  const filter = () => root.teamCasesFilterObj
  const isUnreadOnly = () => choiceOf(teamChoices, filter()) === teamChoices.UNREAD
  const unread = computed(() => new Set(root.getTeamCasesUnread(teamObj().team_uid)))

  const sorted = computed(() => {
    const { by = 'date_created', order = 'DESC' } = sort() ?? {}
    const sign = order === 'ASC' ? 1 : -1
    // Cases with the same weight are sorted by date, the newest first in both directions.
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
            // The cases of a page that was loaded before may have moved since.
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

  /** Whether there are cases to filter. Assumes so until the server has answered that there are none. */
  const hasCases = computed(() => {
    const { textFind, selectFilter } = filter()
    return list.end !== 'empty' || !!textFind || !!selectFilter?.slug || teamObj().cases.length > 0
  })

  // Removes the filter for unread cases when there are none, because it is then no longer offered.
  watch(
    () => isUnreadOnly() && !unread.value.size,
    (isDone) => isDone && (root.teamCasesFilterObj = { ...filter(), selectFilter: null }),
    { immediate: true },
  )
  return { list, unread, hasCases }
}
