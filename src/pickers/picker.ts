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

/** One uid, or a list where several can be picked. */
export type Picked = string | string[] | null

export type CustomSearch = (query: NetworkQuery) => Promise<Envelope<FoundEntity[]> & { nextPage?: boolean }>

/** What every picker, and every field that opens one, is told. */
export interface PickerProps<Value extends Picked = Picked> {
  modelValue?: Value
  /** A single choice is applied without a further press. */
  autosubmit?: boolean
  /** What the picked are wanted for; decides what the server suggests. */
  interactions?: string[]
  /** These stay as they are, picked or not. */
  lockedItems?: string[]
  lockedSuggestions?: string[]
  /** What marks the locked ones. */
  lockedIcon?: string
  headerText?: string
  /** Closing asks what is to become of a changed choice. */
  warnOnClose?: boolean
  /** What has been picked beside it, and is applied along. */
  alongWith?: { key: string; user_uid?: string; name?: string | null; isNew: boolean }[]
}

interface PickerLimits {
  maxPicks?: number | false
  /** Takes the place of the network's search. */
  customSearchHandler?: CustomSearch | null
}

type Pickable = { _loadState?: LoadState }

/** How people, teams or organisations are found, filtered and drawn. */
export interface PickerKind<T extends Pickable> {
  entity: 'user' | 'team' | 'org'
  /** "Team" */
  noun: string
  hint: string
  /** The criteria that the form offers. */
  fields: SearchCriteria
  known(uid: string): T
  /** Nothing while the record is on its way. */
  nameOf(record: T): string | null
  row: Component
  rowProps(record: T): object
  /** What to search the network for; without it the picker knows all already. */
  query?(fields: SearchCriteria): NetworkQuery
  /** Also without a text there is something to search for. */
  searchesBlank?: boolean
  /** The list goes on as it is scrolled. */
  isPaged?: boolean
  /** The server may find by more than the name. */
  trustsSearch?: boolean
  /** What is listed before the server's suggestions. */
  suggested?(): string[]
  /** The server suggests nothing. */
  isClosed?: boolean
  isSuggested?(record: T): boolean
  isListed?(record: T): boolean
  sorted?(records: T[], search: { isSearch: boolean; hasText: boolean }): T[]
  /** The record is shown, but nobody can pick it. */
  isUnusable?(record: T): boolean
  /** Outside the user's own organisations, which is worth a warning. */
  isExternal?(record: T): boolean
  /** How the organisation is chosen that the search keeps to; nothing where it cannot be. */
  orgFilter?(suggestions: T[]): { interactions?: string[]; suggested?: string[] } | undefined
  /** Picked ones that are locked are no news. */
  hidesLocked?: boolean
  /** To pick nothing is an answer, too. */
  submitsNone?: boolean
}

/** So many letters make a search of the whole network. */
export const minLength = 2
const typingPause = 500
const pageSize = 10

const lastIf = <T>(list: T[], isLast: (item: T) => boolean | undefined) => [
  ...list.filter((item) => !isLast(item)),
  ...list.filter(isLast),
]

/** One picker: what it offers, finds and warns of, and what is picked in it. */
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
  /** What only the server can tell of a record, besides its name. */
  const narrowedTo = computed(() => {
    const { org_uid, profession, specialty } = fields.value
    const ids = [org_uid, profession?.id, specialty?.id]
    return ids.some(Boolean) ? ids.join() : ''
  })
  const isSearch = computed(
    () => text.value.length >= minLength || !!narrowedTo.value || (!!kind.searchesBlank && !text.value),
  )

  const query = computed(() => (isSearch.value ? kind.query?.(fields.value) : undefined))

  /** What the network has found, and for which text. */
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

  // What is listed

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
      // What is not cached yet appears at once, and gets its name later.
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
    /** Nobody can be suggested: whoever is wanted has to be searched for. */
    isBlank: computed(() => !isSearch.value && isEmpty.value),
    isNothingFound: computed(() => isSearch.value && isEmpty.value),
    /** The most that can be picked, once as many are. */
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
