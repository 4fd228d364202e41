import type { ChatGroupFilters } from '@/core/protocol/messages'
import type { ChatGroup } from '@/core/records/messages'
import { joinNames } from '@/core/records/people'
import type { MainRoot, Root } from '@/core/root'
import { searchable } from '@/core/text'
import type { ListFilter } from '@/lists/list-filters'
import { perRecord } from '@/lists/per-record'

const serverFilters: Record<string, ChatGroupFilters> = {
  SINGLE: { archived: false, type: 'single' },
  GROUP: { archived: false, type: 'multi' },
  PINNED: { archived: false, pinned: true },
  ARCHIVED: { archived: true },
}

/** Gives the filters of the request to the server. */
export function filtersOf({ textFind, selectFilter }: ListFilter): ChatGroupFilters {
  const filters = serverFilters[selectFilter?.slug ?? ''] ?? { archived: false }
  return textFind ? { ...filters, searchString: textFind } : filters
}

/** The values of a conversation that the filter compares. */
const entryOf = perRecord((group: ChatGroup, root: Root) => {
  const { isArchived, multi, _label, _lastMessage } = group
  return {
    isArchived: !!isArchived,
    isMulti: multi,
    hasMessages: !!_lastMessage.user_uid || _lastMessage.text !== 'No messages.',
    names: searchable(`${_label ?? ''} ${memberNames(group, root)}`),
  }
})

const memberNames = perRecord((group: ChatGroup, root: Root) => {
  const uids = memberUids(group)
  const people = uids ? uids.split(',').map((uid) => root.knownUser(uid)) : []
  return people.map(({ first_name, last_name }) => joinNames(first_name, last_name)).join()
})

/** A string, so that the names are not computed again when only the read marks of the members change. */
const memberUids = perRecord((group: ChatGroup) => group._members.map(({ user_uid }) => user_uid).join())

/** Gives the conversations that match the filter, in their order. */
export function filterGroups(root: MainRoot): ChatGroup[] {
  const { selectFilter, textFind } = root.messagesFilterObj
  const slug = selectFilter?.slug
  const searched = searchable(textFind ?? '')
  const groups = root.isMobile && slug === 'PINNED' ? root.pinnedMsgGroups : root.myChatGroups
  return groups.filter((group) => {
    const { isArchived, isMulti, hasMessages, names } = entryOf(group, root)
    if (!names.includes(searched)) return false
    if (slug === 'ARCHIVED') return isArchived
    if (isArchived || !hasMessages) return false
    return slug === 'GROUP' ? isMulti : slug !== 'SINGLE' || !isMulti
  })
}
