import type { Component } from 'vue'
import { computed, markRaw, reactive, ref, shallowRef, watch } from 'vue'
import { unique, wordSearch } from '@/core/list'
import type { Envelope } from '@/core/protocol'
import type { FoundEntity, NetworkQuery } from '@/core/protocol/lookups'
import type { LoadState } from '@/core/records/people'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { searchable } from '@/core/text'
import { useLatestRequest } from '@/shared/forms/latest-request'
import { usePickerChoice } from './picker-choice'
import type { SearchCriteria } from './search-form'

/** One uid, or an array if several items can be selected. */
export type Picked = string | string[] | null

export type CustomSearch = (query: NetworkQuery) => Promise<Envelope<FoundEntity[]> & { nextPage?: boolean }>

/** Common props of all pickers and their form fields. */
export interface PickerProps<Value extends Picked = Picked> {
  modelValue?: Value
  /** Applies a single selection without a further press. */
  autosubmit?: boolean
  /** What the selected items are needed for; the server's suggestions depend on it. */
  interactions?: string[]
  /** Uids that can be neither selected nor removed. */
  lockedItems?: string[]
  lockedSuggestions?: string[]
  /** Icon of the locked items. */
  lockedIcon?: string
  headerText?: string
  /** Asks before a changed selection is discarded. */
  warnOnClose?: boolean
  /** Items selected in another picker, which are applied together with this one. */
  alongWith?: { key: string; user_uid?: string; name?: string | null; isNew: boolean }[]
}

interface PickerLimits {
  maxPicks?: number | false
  /** Replaces the search of the network. */
  customSearchHandler?: CustomSearch | null
}

type Pickable = { _loadState?: LoadState }

/** Defines how users, teams or organisations are searched, filtered and shown. */
export interface PickerKind<T extends Pickable> {
  entity: 'user' | 'team' | 'org'
  /** Name of the kind, for example "Team". */
  noun: string
  hint: string
  /** The initial values of the search form, which also define its fields. */
  fields: SearchCriteria
  known(uid: string): T
  /** Gives the name; empty while the record is loading. */
  nameOf(record: T): string | null
  row: Component
  rowProps(record: T): object
  /** Gives the query for the server; without it, only the suggestions are filtered. */
  query?(fields: SearchCriteria): NetworkQuery
  /** Searches also without a text. */
  searchesBlank?: boolean
  /** Loads further pages while the user scrolls. */
  isPaged?: boolean
  /** Shows all results of the server, also if their names do not match the text. */
  trustsSearch?: boolean
  /** Gives the uids that are listed before the server's suggestions. */
  suggested?(): string[]
  /** Does not ask the server for suggestions. */
  isClosed?: boolean
  isSuggested?(record: T): boolean
  isListed?(record: T): boolean
  sorted?(records: T[], search: { isSearch: boolean; hasText: boolean }): T[]
  /** Whether the record is shown, but cannot be selected. */
  isUnusable?(record: T): boolean
  /** Whether the record is outside the user's own organisations and needs a warning. */
  isExternal?(record: T): boolean
  /** Gives the props of the filter by organisation; undefined if there is none. */
  orgFilter?(suggestions: T[]): { interactions?: string[]; suggested?: string[] } | undefined
  /** Hides locked items among the selected ones. */
  hidesLocked?: boolean
  /** Allows an empty selection. */
  submitsNone?: boolean
}

/** Minimum length of a text for a search of the network. */
export const minLength = 2
const typingPause = 500
const pageSize = 10

const lastIf = <T>(list: T[], isLast: (item: T) => boolean | undefined) => [
  ...list.filter((item) => !isLast(item)),
  ...list.filter(isLast),
]

/** Manages a picker: its suggestions, search, warnings and selection. */
export function usePicker<T extends Pickable, Value extends Picked>(
  kind: PickerKind<T>,
  props: PickerProps<Value> & PickerLimits,
  emit: {
    (event: 'update:modelValue', picked: Value): void
    (event: 'close', how?: { submitted: true }): void
  },
) {
  const root = useRoot<MainRoot>()
  const { isRunning: isAsking, run, cancel } = useLatestRequest()
  const isMulti = Array.isArray(props.modelValue)
  const uidsOf = (entries: FoundEntity[] = []) =>
    entries.flatMap((entry) => entry[`${kind.entity}_uid`] ?? [])
  const isLocked = (uid: string) => !!props.lockedItems?.includes(uid)

  const choice = usePickerChoice({
    opened: [props.modelValue ?? []].flat(),
    isMulti,
    autosubmit: props.autosubmit,
    submitsNone: kind.submitsNone,
    warnOnClose: props.warnOnClose,
    isFull: () => isFull.value,
    apply: (uids) => emit('update:modelValue', (isMulti ? uids : (uids[0] ?? null)) as Value),
    close: (how) => emit('close', how),
  })
  const { selected } = choice
  const isFull = computed(() => typeof props.maxPicks === 'number' && selected.value.length >= props.maxPicks)

  // Suggestions

  const suggested = shallowRef<string[]>([])
  const isReady = ref(false)
  async function loadSuggestions() {
    if (props.interactions?.length && !kind.isClosed && !props.customSearchHandler) {
      const { data } = await root.suggestedEntities(kind.entity, props.interactions)
      suggested.value = uidsOf(data).filter(
        (uid) => !isLocked(uid) && !props.lockedSuggestions?.includes(uid),
      )
    }
    isReady.value = true
  }
  void loadSuggestions()

  // Search

  const fields = ref<SearchCriteria>({ ...kind.fields })
  const text = computed(() => fields.value.searchText?.trim() ?? '')
  /** The filters that only the server can apply. */
  const narrowedTo = computed(() => {
    const { org_uid, profession, specialty } = fields.value
    const ids = [org_uid, profession?.id, specialty?.id]
    return ids.some(Boolean) ? ids.join() : ''
  })
  const isSearch = computed(
    () => text.value.length >= minLength || !!narrowedTo.value || (!!kind.searchesBlank && !text.value),
  )

  const query = computed(() => (isSearch.value ? kind.query?.(fields.value) : undefined))

  /** The results of the server, and the text that was searched for. */
  const found = shallowRef<{ uids: string[]; text?: string; nextPage?: number }>({ uids: [] })
  const hasFailed = ref(false)

  async function find(page = 0, delay = 0) {
    hasFailed.value = false
    const wanted = { ...query.value!, ...(kind.isPaged && { page, pageSize }) }
    const search = () => (props.customSearchHandler ?? root.searchNetwork)(wanted)
    const reply = await run(search, delay, JSON.stringify(wanted))
    if (!reply) return
    hasFailed.value = !root.succeeded(reply)
    if (hasFailed.value && page) return
    const uids = uidsOf(reply.data)
    found.value = {
      uids: page ? unique([...found.value.uids, ...uids]) : uids,
      text: text.value,
      nextPage: reply.nextPage ? page + 1 : undefined,
    }
  }

  watch(
    [() => JSON.stringify(query.value), text, narrowedTo],
    ([now], [before, textBefore, narrowedBefore]) => {
      if (now === before) return
      if (!query.value || narrowedTo.value !== narrowedBefore) found.value = { uids: [] }
      if (query.value) return void find(0, (textBefore ?? '') === text.value ? 0 : typingPause)
      hasFailed.value = false
      cancel()
    },
    { immediate: true },
  )

  // Rows

  const uidOf = (record: T) => (record as Record<string, string>)[`${kind.entity}_uid`]!

  const suggestions = computed(() =>
    unique([...(kind.suggested?.() ?? []), ...suggested.value])
      .map(kind.known)
      .filter((record) => kind.isSuggested?.(record) ?? true),
  )

  const candidates = computed(() =>
    unique([...(narrowedTo.value ? [] : suggestions.value.map(uidOf)), ...found.value.uids]).map(kind.known),
  )
  const isAwaited = (record: T) => !kind.nameOf(record) && record._loadState !== 'NOT_FOUND'
  const isSearching = computed(() => isAsking.value || candidates.value.some(isAwaited))

  const records = computed(() => {
    const isNamed = wordSearch(text.value)
    const { uids, text: foundFor } = found.value
    const isFound = (record: T) => foundFor === text.value && uids.includes(uidOf(record))
    const isMatch = (record: T) => {
      const name = kind.nameOf(record)
      // Records that are not cached yet appear at once, and get their names later.
      if (!name) return isAwaited(record) && (!text.value || isFound(record))
      return isNamed(searchable(name)) || (!!kind.trustsSearch && isFound(record))
    }
    return candidates.value.filter((record) => isMatch(record) && (kind.isListed?.(record) ?? true))
  })

  const isExternal = (uid: string) => selected.value.includes(uid) && !!kind.isExternal?.(kind.known(uid))

  const rows = computed(() => {
    const sorted =
      kind.sorted?.(records.value, { isSearch: isSearch.value, hasText: !!text.value }) ?? records.value
    const usableFirst = lastIf(
      lastIf(sorted, (record) => isLocked(uidOf(record))),
      (record) => kind.isUnusable?.(record),
    )
    return usableFirst.map((record) => {
      const uid = uidOf(record)
      const isPicked = selected.value.includes(uid)
      const isOut = !!kind.isUnusable?.(record)
      const lockedIcon = isLocked(uid) && props.lockedIcon
      return {
        uid,
        props: {
          ...kind.rowProps(record),
          selected: isPicked,
          disabled: isLocked(uid) || isOut || (isMulti && isFull.value && !isPicked),
          icon: lockedIcon || (isOut && !isPicked ? 'icon-no' : undefined),
          warnExternal: isExternal(uid),
        },
      }
    })
  })

  const isEmpty = computed(
    () => isReady.value && !isSearching.value && !hasFailed.value && !rows.value.length,
  )
  const label = computed(() => {
    const hasRows = rows.value.length > 0
    if (!isReady.value || isSearching.value) return 'Searching'
    if (isSearch.value) return hasRows ? 'Results' : ''
    return hasRows ? 'Suggested' : ''
  })

  return reactive({
    ...choice,
    isDirty: computed(() => choice.isDirty.value || !!props.alongWith?.some(({ isNew }) => isNew)),
    kind: markRaw(kind),
    fields,
    searchFor: (criteria: SearchCriteria) => (fields.value = criteria),
    isSearch,
    isSearching,
    isTooShort: computed(() => text.value.length === 1 && !isSearch.value && !!kind.query),
    hasMore: computed(() => !!found.value.nextPage),
    loadMore: () => isAsking.value || void find(found.value.nextPage),
    hasFailed,
    orgFilter: computed(() => kind.orgFilter?.(suggestions.value)),
    rows,
    label,
    foundCount: computed(() => (text.value || narrowedTo.value ? rows.value.length : 0)),
    /** There are no suggestions, so the user has to search. */
    isBlank: computed(() => !isSearch.value && isEmpty.value),
    isNothingFound: computed(() => isSearch.value && isEmpty.value),
    /** The maximum number of selected items, if it has been reached. */
    limitReached: computed(() => (isFull.value ? props.maxPicks : undefined)),
    chips: computed(() => [
      ...(props.alongWith ?? []).map((other) => ({ ...other, locked: true })),
      ...selected.value
        .filter((uid) => !(kind.hidesLocked && isLocked(uid)))
        .map((uid) => ({ ...kind.known(uid), key: uid, locked: isLocked(uid) })),
    ]),
    hasExternal: computed(() => selected.value.some(isExternal)),
    title: props.headerText || `Select ${kind.noun}${isMulti ? 's' : ''}`,
  })
}

export type Picker = ReturnType<typeof usePicker>
