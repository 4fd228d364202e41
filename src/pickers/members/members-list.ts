import { computed, ref, shallowRef, toRaw, watch } from 'vue'
import { inPieces } from '@/core/in-pieces'
import { wordSearch } from '@/core/list'
import type { KnownUser } from '@/core/records/people'
import { KnownUsers } from '@/core/records/people'
import type { Root } from '@/core/root'
import { useRoot } from '@/core/root'
import { searchable } from '@/core/text'
import { presenceOf } from '@/shared/people/presence'
import type { Member } from './member'
import { isPending } from './member'
import { readInPieces } from './read-in-pieces'

export type LevelFilter = 'ADMIN' | 'MEMBER' | 'PENDING' | null
export type MemberSort = 'ALPHABETICAL' | 'STATUS'

export const itemsPer = 20

const { compare } = new Intl.Collator()

const online: Record<string, number> = { AVAILABLE: 3, AWAY: 2, BUSY: 1 }

/**
 * Gives the weight for sorting by status: available users come first, and those with paused notifications
 * after all others who are online.
 */
function onlineWeight(root: Root, user?: KnownUser): number {
  if (!user) return 0
  const { type, isSnoozed } = presenceOf(root, user)
  if (type === 'DEACTIVATED') return -1
  return (online[type] ?? 0) * (isSnoozed ? 1 : 10)
}

interface Named<M> {
  member: M
  name: string
  /** The name in its searchable form. */
  text: string
}

const byName = (a: { name: string }, b: { name: string }) => compare(a.name, b.name)

/** Filters, sorts and paginates the members of a team or an organisation. */
export function useMembersList<M extends Member>(members: () => M[]) {
  const root = useRoot()
  const known = () => KnownUsers(root.knownUserStore)

  const filtersConfig = ref<{ searchText: string | null }>({ searchText: '' })
  const filterLevel = ref<LevelFilter>(null)
  const sortByOption = ref<MemberSort>('ALPHABETICAL')
  const page = ref(0)
  watch([filterLevel, () => filtersConfig.value.searchText], () => (page.value = 0))

  /** Loads the users in several requests, because thousands in one reply would block the page. */
  const loadInPieces = async (uids: string[]) => {
    const requests: Promise<boolean>[] = []
    await inPieces(uids, (piece) => requests.push(root.getKnownUsers(piece, true)))
    await Promise.all(requests)
  }

  /** Whether names are missing, which are needed to sort the rows. */
  const isLoading = shallowRef(false)
  let asked = 0
  watch(
    () => members().map(({ user_uid }) => user_uid),
    async (uids) => {
      const missing = uids.filter((uid) => !known().get(uid)?.first_name)
      if (!missing.length) return
      const request = ++asked
      isLoading.value = true
      await loadInPieces(missing)
      if (request === asked) isLoading.value = false
    },
    // Has to run before the rows are computed.
    { immediate: true, flush: 'sync' },
  )

  const nameOf = (member: M): Named<M> => {
    const { first_name = '', last_name = '' } = known().get(member.user_uid) ?? {}
    const name = `${first_name} ${last_name}`
    return { member: toRaw(member), name, text: searchable(name) }
  }
  /** Waits until all names have loaded, because each of the replies would sort the list again. */
  const named = readInPieces(
    () => (isLoading.value ? undefined : members()),
    (piece) => piece.map(nameOf).sort(byName),
  )
  /** Fast, because each piece is already sorted. */
  const sorted = computed(() => [...named.value].sort(byName))

  const weights = readInPieces(
    () => (sortByOption.value === 'STATUS' ? members() : []),
    (piece) => piece.map(({ user_uid }) => [user_uid, onlineWeight(root, known().get(user_uid))] as const),
  )

  /** The members that match the text, of all levels. */
  const found = computed(() => {
    const isFound = wordSearch(filtersConfig.value.searchText)
    return sorted.value.filter(({ text }) => isFound(text)).map(({ member }) => member)
  })

  const shown = computed(() => {
    const level = filterLevel.value
    const ofLevel = found.value.filter(
      (member) => !level || (level === 'PENDING' ? isPending(member) : member.level === level),
    )
    if (sortByOption.value === 'STATUS') {
      const weightOf = new Map(weights.value)
      return ofLevel.sort((a, b) => (weightOf.get(b.user_uid) ?? 0) - (weightOf.get(a.user_uid) ?? 0))
    }
    const isWaiting = ({ level: own }: M) => own === 'PENDING_REQUEST'
    return [...ofLevel.filter(isWaiting), ...ofLevel.filter((member) => !isWaiting(member))]
  })

  const rows = computed(() => shown.value.slice(page.value * itemsPer, (page.value + 1) * itemsPer))
  const isFiltered = computed(() => !!filtersConfig.value.searchText || !!filterLevel.value)

  const isComing = computed(() => isLoading.value || named.value.length < members().length)

  return {
    filtersConfig,
    filterLevel,
    sortByOption,
    page,
    found,
    shown,
    rows,
    isFiltered,
    isLoading: isComing,
  }
}
