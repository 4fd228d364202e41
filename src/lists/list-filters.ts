/*
 * Holds the search text and the selected pill of the lists as state of the user, and offers
 * methods that empty them. `noFilters` builds the initial state from the same two factories that
 * the resets use, so a reset list equals an unused one. A reset replaces the object instead of
 * clearing its fields: read a filter through the root each time, because a kept reference would go
 * on showing the old values.
 */
import type { MainRoot } from '@/core/root'
import { rootMixin } from '@/core/root-mixin'
import type { FilterPill } from './filter-pills'

/** The filter of a list. */
export interface ListFilter {
  /** The search text. */
  textFind: string | null
  /** Null for "All". */
  selectFilter: FilterPill | null
}

/**
 * For lists that can only be searched, without pills.
 */
type TextFilter = { textFind?: string | null }

/** The filters of all lists. They are kept until the user signs out. */
export interface ListFiltersStore {
  messagesFilterObj: ListFilter
  casesFilterObj: ListFilter
  claimedAndIncomingCasesFilterObj: ListFilter
  patientsFilterObj: ListFilter
  contactFilterObj: ListFilter
  teamCasesFilterObj: ListFilter
  tagsFilterObj: ListFilter
  teamsFilterObj: TextFilter
  orgsFilterObj: TextFilter

  resetMessagesFilterObj(): void
  resetCasesFilterObj(): void
  resetClaimedAndIncomingCasesFilterObj(): void
  resetPatientsFilterObj(): void
  resetcontactFilterObj(): void
  resetTeamCasesFilterObj(): void
  resetTeamsFilterObj(): void
  resetOrgsFilterObj(): void
}

/**
 * A function, so that no two lists share one object and a search in one cannot filter another.
 */
const noFilter = (): ListFilter => ({ textFind: null, selectFilter: null })
const noText = (): TextFilter => ({ textFind: null })

const noFilters = () => ({
  messagesFilterObj: noFilter(),
  casesFilterObj: noFilter(),
  claimedAndIncomingCasesFilterObj: noFilter(),
  patientsFilterObj: noFilter(),
  contactFilterObj: noFilter(),
  teamCasesFilterObj: noFilter(),
  tagsFilterObj: noFilter(),
  teamsFilterObj: noText(),
  orgsFilterObj: noText(),
})

export const listFilters = rootMixin<ListFiltersStore, MainRoot>()({
  ofUser: noFilters,

  methods: {
    resetMessagesFilterObj() {
      // `useEndlessList` compares the slug and the text, not the object, so resetting an empty
      // filter loads nothing.
      this.messagesFilterObj = noFilter()
    },
    resetCasesFilterObj() {
      this.casesFilterObj = noFilter()
    },
    resetClaimedAndIncomingCasesFilterObj() {
      this.claimedAndIncomingCasesFilterObj = noFilter()
    },
    resetPatientsFilterObj() {
      this.patientsFilterObj = noFilter()
    },
    resetcontactFilterObj() {
      this.contactFilterObj = noFilter()
    },
    resetTeamCasesFilterObj() {
      this.teamCasesFilterObj = noFilter()
    },
    resetTeamsFilterObj() {
      this.teamsFilterObj = noText()
    },
    resetOrgsFilterObj() {
      this.orgsFilterObj = noText()
    },
  },
})
