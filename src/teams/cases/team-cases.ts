import { computed, toRaw, watch } from 'vue'
import { wordSearch } from '@/core/list'
import type { CaseCursor, CaseFilters, CaseSort } from '@/core/protocol/cases'
import type { CaseRecord } from '@/core/records/cases'
import type { KnownTeam } from '@/core/records/teams'
import type { MainRoot, Root } from '@/core/root'
import { useRoot } from '@/core/root'
import { searchable } from '@/core/text'
import type { PageStart } from '@/lists/endless-list'
import { useEndlessList } from '@/lists/endless-list'
import type { ListFilter } from '@/lists/list-filters'
import { perRecord } from '@/lists/per-record'
import { caseNumber } from '@/core/records/case-label'
import { useWhen } from '@/core/use-when'

/** What the server is asked for. */
export function filtersOf({ textFind, selectFilter }: ListFilter): CaseFilters {
  const { slug, isTag, isCategory } = selectFilter ?? {}
  return {
    state: [slug === 'CLOSED' ? 'CLOSED' : 'OPEN'],
    ...(slug === 'MY_CLAIMED' && { claimed: true, claimedByUser: true }),
    ...(slug === 'UNREAD' && { unread: true }),
    ...(slug === 'CLAIMED' && { claimed: true, claimedByOtherUser: true }),
    ...(slug === 'UNCLAIMED' && { claimed: false }),
    ...(isTag && { label: slug! }),
    ...(isCategory && { category_uid: slug! }),
    ...(textFind && { searchString: textFind }),
  }
}

/** What the list is chosen by. */
const entryOf = perRecord((one: CaseRecord) => ({
  isClosed: one.state === 'CLOSED',
  claimer: one.claimed_by,
  ownClaimer: one.claimed_from_team === one.team_uid ? one.claimed_by : undefined,
  category: one.category_uid,
  labels: one.labels.map(({ label }) => label),
}))

const textOf = perRecord((one: CaseRecord, root: Root) => {
  const { subject, team_uid, case_id, claimed_by, user_uid, patient_uid, s_identifiers } = one
  return searchable(
    [
      subject,
      caseNumber(root.knownTeam(team_uid), case_id),
      claimed_by && root.knownUser(claimed_by).fullName,
      user_uid && root.knownUser(user_uid).fullName,
      patient_uid && root.knownPatient(patient_uid).fullName,
      ...entryOf(one).labels,
      s_identifiers,
    ].join(' '),
  )
})

function isChosen(root: MainRoot, one: CaseRecord, { selectFilter }: ListFilter, unread: Set<string>) {
  const { slug, isTag, isCategory } = selectFilter ?? {}
  const { isClosed, claimer, ownClaimer, labels, category } = entryOf(one)
  if (isClosed !== (slug === 'CLOSED')) return false
  if (isTag) return labels.includes(slug!)
  if (isCategory) return category === slug
  const isMine = ownClaimer === root.userObj.user_uid
  if (slug === 'UNREAD') return unread.has(one.case_key)
  if (slug === 'UNCLAIMED') return !claimer
  if (slug === 'MY_CLAIMED') return isMine
  return slug !== 'CLAIMED' || (!!claimer && !isMine)
}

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
    records() {
      const { textFind } = filter()
      const isFound = wordSearch(textFind)
      return sorted.value.filter(
        (one) => isChosen(root, one, filter(), unread.value) && (!textFind || isFound(textOf(one, root))),
      )
    },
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
            { ...query, filters: filtersOf(filter()), paging: paging(from) },
            // What a known page held may stand elsewhere by now.
            { forceFetch: true },
          )
        : root.getMyTeamCases(
            { ...query, filters: { ...filtersOf(filter()), olderThan: from.olderThan } },
            options,
          )
    },
    isGapless: true,
    refetch: (keys) => root.getKnownCase(keys),
  })

  useWhen('on-case-update', ({ team_uid, case_key }) => {
    if (team_uid === teamObj().team_uid) list.changed(case_key)
  })

  // The server's list of unread cases gets shorter with each case that is read.
  watch(unread, (now, before) => {
    if (filter().selectFilter?.slug !== 'UNREAD') return
    for (const key of before) if (!now.has(key)) list.changed(key)
  })

  /** Whether there is something to filter; until the server has said that there is nothing, there may be. */
  const hasCases = computed(() => {
    const { textFind, selectFilter } = filter()
    return list.end !== 'empty' || !!textFind || !!selectFilter?.slug || teamObj().cases.length > 0
  })

  // The choice is offered only while there is something unread.
  watch(
    () => filter().selectFilter?.slug === 'UNREAD' && !unread.value.size,
    (isDone) => isDone && (root.teamCasesFilterObj = { ...filter(), selectFilter: null }),
    { immediate: true },
  )
  return { list, unread, hasCases }
}
