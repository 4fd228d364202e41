import { computed, ref, shallowRef, watch } from 'vue'
import { dumbSearch, unique } from '@/core/list'
import type { FoundEntity } from '@/core/protocol/lookups'
import type { KnownUser } from '@/core/records/people'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { useLatestRequest } from '@/shared/composables/latest-request'

/** So many letters make a search of the whole network. */
export const minLength = 2
const typingPause = 500

const uidsOf = (found: FoundEntity[] = []) => found.flatMap(({ user_uid }) => user_uid ?? [])

const inOrderOf = (isFirst: (user: KnownUser) => boolean) => (a: KnownUser, b: KnownUser) =>
  Number(isFirst(b)) - Number(isFirst(a))

export interface UserSearch {
  searchText: string
  /** Only people of this organisation. */
  org_uid?: string
}

/**
 * Whom a picker offers: suggestions at first, then also what the network knows under the name,
 * or whoever belongs to the organisation. Nobody locked is suggested.
 */
export function useUserPicker(interactions: string[], locked: string[] = [], preset?: Partial<UserSearch>) {
  const root = useRoot<MainRoot>()
  const fields = ref<UserSearch>({ searchText: '', ...preset })
  const searchText = computed(() => fields.value.searchText)
  const suggested = shallowRef<string[]>()
  const found = shallowRef<string[]>([])
  const { isRunning: isSearching, run, cancel } = useLatestRequest()

  const hasCriteria = computed(() => searchText.value.length >= minLength || !!fields.value.org_uid)

  async function getSuggestedUsers() {
    const { data, error } = await root.suggestedEntities('user', interactions)
    if (error) console.warn('Nobody can be suggested:', error)
    suggested.value = uidsOf(data).filter((uid) => !locked.includes(uid))
  }
  void getSuggestedUsers()

  watch(
    fields,
    async (criteria, before) => {
      if (!hasCriteria.value) {
        found.value = []
        return cancel()
      }
      const isTyping = before && before.searchText !== criteria.searchText
      const send = () => root.searchNetwork({ only: 'users', ...criteria })
      const reply = await run(send, isTyping ? typingPause : 0)
      if (reply?.error) console.warn('The network could not be searched:', reply.error)
      if (reply) found.value = uidsOf(reply.data)
    },
    { immediate: true },
  )

  /** People with whom the user shares a team, an organisation or a conversation. */
  const familiar = computed(() => {
    const circles: { members: { user_uid: string }[] }[] = [
      ...root.myTeams,
      ...root.myOrgs,
      ...root.chatThreadGroupsStore,
    ]
    return new Set(circles.flatMap(({ members }) => members.map(({ user_uid }) => user_uid)))
  })

  const displayUsers = computed(() => {
    // Who belongs to an organisation only the server knows.
    const suggestions = fields.value.org_uid ? [] : (suggested.value ?? [])
    const people = unique([...suggestions, ...found.value])
      .map((uid) => root.knownUser(uid))
      .filter(({ user_uid, deactivated }) => !deactivated && user_uid !== root.userObj.user_uid)
    const named = dumbSearch(people, searchText.value, ['fullName'])
    if (hasCriteria.value) named.sort((a, b) => a.first_name.localeCompare(b.first_name))
    return named
      .sort(inOrderOf(({ user_uid }) => familiar.value.has(user_uid)))
      .sort(inOrderOf(({ user_uid }) => !locked.includes(user_uid)))
  })

  return { fields, suggested, isSearching, hasCriteria, displayUsers }
}
