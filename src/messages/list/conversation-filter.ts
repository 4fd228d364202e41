import type { ComputedRef } from 'vue'
import { computed, toRaw } from 'vue'
import type { ListFilter } from '@/lists/list-filters'
import type { ChatGroupFilters } from '@/core/protocol/messages'
import type { ChatGroup } from '@/core/records/messages'
import { joinNames } from '@/core/records/people'
import type { MainRoot, Root } from '@/core/root'
import { searchable } from '@/core/text'

const serverFilters: Record<string, ChatGroupFilters> = {
  SINGLE: { archived: false, type: 'single' },
  GROUP: { archived: false, type: 'multi' },
  PINNED: { archived: false, pinned: true },
  ARCHIVED: { archived: true },
}

/** What the server is asked for. */
export function filtersOf({ textFind, selectFilter }: ListFilter): ChatGroupFilters {
  const filters = serverFilters[selectFilter?.slug ?? ''] ?? { archived: false }
  return textFind ? { ...filters, searchString: textFind } : filters
}

/** What the filter asks about a conversation. */
interface Entry {
  group: ChatGroup
  isArchived: boolean
  isMulti: boolean
  hasMessages: boolean
  /** Its name and its people, as they are searched. */
  names: string
}

const entries = new WeakMap<ChatGroup, ComputedRef<Entry>>()

/** The members' names. A read mark changes the members, but not who they are. */
function namesOf(root: Root, group: ChatGroup): ComputedRef<string> {
  const uids = computed(() => group._members.map(({ user_uid }) => user_uid).join())
  return computed(() => {
    const people = uids.value
      .split(',')
      .filter(Boolean)
      .map((uid) => root.knownUser(uid))
    return people.map(({ first_name, last_name }) => joinNames(first_name, last_name)).join()
  })
}

/** Worked out once for each conversation, so that a key press finds a thousand of them ready. */
function entryOf(root: Root, group: ChatGroup): Entry {
  const raw = toRaw(group)
  const known = entries.get(raw)
  if (known) return known.value
  const names = namesOf(root, group)
  const entry = computed(() => {
    const { isArchived, multi, _label, _lastMessage } = group
    return {
      group,
      isArchived: !!isArchived,
      isMulti: multi,
      hasMessages: !!_lastMessage.user_uid || _lastMessage.text !== 'No messages.',
      names: searchable(`${_label ?? ''} ${names.value}`),
    }
  })
  entries.set(raw, entry)
  return entry.value
}

const isListed = ({ isArchived, isMulti, hasMessages }: Entry, slug?: string | null) => {
  if (slug === 'ARCHIVED') return isArchived
  if (isArchived || !hasMessages) return false
  return slug === 'GROUP' ? isMulti : slug !== 'SINGLE' || !isMulti
}

/** The conversations that the filter leaves, in their order. The list is replaced only when one comes, goes or moves. */
export function useFilteredGroups(root: MainRoot): ComputedRef<ChatGroup[]> {
  const slug = computed(() => root.messagesFilterObj.selectFilter?.slug)
  const all = computed(() => {
    const source = root.isMobile && slug.value === 'PINNED' ? root.pinnedMsgGroups : root.myChatGroups
    return source.map((group) => entryOf(root, group))
  })
  return computed((before) => {
    const searched = searchable(root.messagesFilterObj.textFind ?? '')
    const left = all.value.filter((entry) => isListed(entry, slug.value) && entry.names.includes(searched))
    const isSame = before?.length === left.length && left.every(({ group }, at) => group === before[at])
    return isSame ? before : left.map(({ group }) => group)
  })
}
