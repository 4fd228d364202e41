import { computed } from 'vue'
import { unique } from '@/core/list'
import type { KnownUser } from '@/core/records/people'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { useWarnExternal } from './external'
import type { Picked, PickerKind, PickerProps } from './picker'
import type { SearchCriteria } from './search-form'
import UserResultItem from './UserResultItem.vue'

/** Props of all pickers for users. */
export interface UserPickerProps<Value extends Picked = Picked> extends PickerProps<Value> {
  maxPicks?: number | false
  warnExternal?: boolean
  excludeGuests?: boolean
  /** Initial values of the search form. */
  presetFields?: SearchCriteria | null
  /** Further users to list. */
  extProvidedUsers?: KnownUser[]
  /** Uids of users who are listed, but cannot be selected. */
  inactiveUsers?: string[]
  /** Searches the network; otherwise only the suggested users are filtered. */
  searchNetwork?: boolean
}

/** Defines the picker for users. */
export function useUserKind(props: UserPickerProps): PickerKind<KnownUser> {
  const root = useRoot<MainRoot>()
  const { isExternalUser } = useWarnExternal(props)

  /** Users with whom the user shares a team, an organisation or a conversation. */
  const familiar = computed(() => {
    const circles: { members: { user_uid: string }[] }[] = [
      ...root.myTeams,
      ...root.myOrgs,
      ...root.chatThreadGroupsStore,
    ]
    return new Set(circles.flatMap(({ members }) => members.map(({ user_uid }) => user_uid)))
  })
  const provided = () => props.extProvidedUsers?.map(({ user_uid }) => user_uid) ?? []
  const isInactive = ({ user_uid }: KnownUser) => !!props.inactiveUsers?.includes(user_uid)

  return {
    entity: 'user',
    noun: 'User',
    hint: 'Find by Name',
    fields: { searchText: '', specialty: null, profession: null, org_uid: null, ...props.presetFields },
    known: (uid) => root.knownUser(uid),
    nameOf: (user) => user.fullName,
    row: UserResultItem,
    rowProps: ({ user_uid }) => ({ uid: user_uid }),
    query: !props.searchNetwork
      ? undefined
      : ({ searchText, specialty, profession, org_uid }) => ({
          only: 'users',
          searchText: searchText ?? '',
          specialty: specialty?.id ?? null,
          profession: profession?.id ?? null,
          org_uid: org_uid ?? null,
        }),
    suggested: provided,
    isListed: ({ user_uid, deactivated, is_guest }) =>
      user_uid !== root.userObj.user_uid &&
      !(props.excludeGuests && is_guest) &&
      (!deactivated || provided().includes(user_uid)),
    sorted(users, { isSearch }) {
      const named = isSearch
        ? [...users].sort((one, other) => one.first_name.localeCompare(other.first_name))
        : users
      return unique([...named.filter(({ user_uid }) => familiar.value.has(user_uid)), ...named])
    },
    isUnusable: (user) => !!user.deactivated || isInactive(user),
    isExternal: ({ user_uid }) => isExternalUser(user_uid),
    orgFilter: () => ({ interactions: ['user_search'] }),
    hidesLocked: true,
  }
}
