import { randomUUID } from 'node:crypto'
import type { ChatGroup, ChatMember, ChatMessage, TeamMessage } from '../../src/core/records/messages'
import { allCasesOf, casePeople, casesOf } from '../cases/case-records'
import type { World } from '../world'

/** A conversation as the server stores it, without the fields that the client adds. */
export type SandboxGroup = Omit<
  ChatGroup,
  Extract<keyof ChatGroup, `_${string}`> | 'isArchived' | 'case_keys' | 'last_known_case_key' | 'members'
> & {
  /** In a case, only users who have read or written something. */
  members: (ChatMember & { removed_at?: number })[]
}

export interface MessagesWorld {
  /** Conversations by uid. */
  groups: Map<string, SandboxGroup>
  /** By group uid, oldest first. */
  messages: Map<string, ChatMessage[]>
  /** By team uid, oldest first. */
  teamMessages: Map<string, TeamMessage[]>
}

type NewGroup = Partial<Omit<SandboxGroup, 'members'>> & { members?: SandboxGroup['members'] }

export function openGroup(world: World, { members = [], ...given }: NewGroup): SandboxGroup {
  const group_uid = given.group_uid ?? randomUUID()
  const group: SandboxGroup = {
    label: null,
    multi: members.length > 2,
    solo: null,
    date_created: world.now(),
    first_msg_id: 1,
    last_chats: [],
    last_msg_id: 0,
    last_message_timestamp: 0,
    image_hash: null,
    is_case: false,
    creator_uid: null,
    ...given,
    group_uid,
    members: members.map((member) => ({ last_read: 0, approved: true, ...member })),
  }
  world.groups.set(group_uid, group)
  world.messages.set(group_uid, [])
  return group
}

/** Gives the conversation about a case, which several teams may share, and creates it if necessary. */
export function openCaseGroup(world: World, group_uid: string): SandboxGroup {
  const known = world.groups.get(group_uid)
  if (known) return known
  const [{ user_uid: creator_uid, date_created } = {}] = casesOf(world, group_uid)
  return openGroup(world, { group_uid, is_case: true, multi: true, creator_uid, date_created })
}

/** Gives the entry that tells how far a user has read. In a case, it is created when the user first looks. */
export function memberOf(group: SandboxGroup, user_uid: string): SandboxGroup['members'][number] {
  const known = group.members.find((member) => member.user_uid === user_uid)
  if (known) return known
  const member = { user_uid, last_read: 0, approved: true }
  if (group.is_case) group.members.push(member)
  return member
}

/** Gives everybody who takes part now. */
export const groupPeople = (world: World, group: SandboxGroup): string[] =>
  group.is_case
    ? casePeople(world, group.group_uid)
    : group.members.filter((member) => !member.removed).map((member) => member.user_uid)

/** Gives when a user was removed from a conversation. They may not read later messages. */
export const removalOf = (group: SandboxGroup, uid: string) =>
  group.members.find((member) => member.user_uid === uid && member.removed)?.removed_at

/** Gives the messages that a user may read. */
export function readableMessages(world: World, group_uid: string, uid: string): ChatMessage[] {
  const group = world.groups.get(group_uid)
  const messages = world.messages.get(group_uid) ?? []
  if (!group) return []
  const removedAt = removalOf(group, uid)
  if (removedAt) return messages.filter((message) => message.timestamp <= removedAt)
  return groupPeople(world, group).includes(uid) ? messages : []
}

/** Gives the conversation as it is sent to this user. */
export function groupFor(world: World, group: SandboxGroup, uid: string): Partial<ChatGroup> {
  const { group_uid } = group
  const cases = allCasesOf(world, group_uid)
  const open = casesOf(world, group_uid)
  const people = groupPeople(world, group)
  // Creates the missing entries, so that what users have read is kept when they leave the team.
  if (group.is_case) for (const person of people) memberOf(group, person)
  return {
    ...group,
    members: group.members.map(({ removed_at: _, ...member }) => ({
      ...member,
      ...(!people.includes(member.user_uid) && { removed: true }),
    })),
    ...(removalOf(group, uid) && endingWith(readableMessages(world, group_uid, uid).at(-1))),
    ...(group.is_case && {
      case_keys: open.map((one) => one.case_key),
      last_known_case_key: cases.at(-1)?.case_key,
      original_guest_case_key: cases[0]?.original_guest_case_key,
      case_state: cases[0]?.state,
    }),
  }
}

export const endingWith = (last?: ChatMessage) => ({
  last_chats: last ? [last] : [],
  last_msg_id: last?.msg_id ?? 0,
  last_message_timestamp: last?.timestamp ?? 0,
})

export function pushGroup(world: World, group: SandboxGroup, alsoTo: string[] = []): void {
  for (const uid of new Set([...groupPeople(world, group), ...alsoTo]))
    world.push([uid], 'new-chat-group', groupFor(world, group, uid))
}
