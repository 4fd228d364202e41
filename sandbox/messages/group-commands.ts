import { randomUUID } from 'node:crypto'
import type { ChatGroupFilters, MessageRequests, Pin } from '../../src/core/protocol/messages'
import type { FileObj } from '../../src/core/records/files'
import type { ThreadMessage } from '../../src/core/records/messages'
import { searchable } from '../../src/core/text'
import { changeProfile } from '../account/accounts'
import { allCasesOf, caseFor, casesOf } from '../cases/case-records'
import { pinFile, threadPeople } from '../files/files'
import type { SandboxGroup } from './group-records'
import { groupFor, groupPeople, memberOf, openGroup, pushGroup } from './group-records'
import { storeDataUrl } from '../files/media'
import { postMessage, readNow } from './message-records'
import { userToken } from '../account/people'
import { pushUnreads } from '../unreads'
import type { Asker, Handlers, World } from '../world'

type GroupRequest =
  | 'my-chat-groups'
  | 'my-chat-groups-for-members'
  | 'create-chat'
  | 'solo-chat-group'
  | 'group-chat-hide'
  | 'group-chat-unhide'
  | 'group-approve'
  | 'chat-group-add-member'
  | 'chat-group-remove-member'
  | 'chat-group-meta'
  | 'chat-group-lock'
  | 'item-pin'
  | 'item-unpin'
  | 'mark-group-read'

const pageSize = 20
export const noGroup = { error: 'You are not part of this conversation' }

const pinnedBy = (world: World, uid: string) => world.accounts.get(uid)?.own.user_attr?.pinnedMsgGroups ?? []

const entryOf = (group: SandboxGroup | undefined, uid: string) =>
  group?.members.find((member) => member.user_uid === uid)

/** Whether the conversation matches the filters of a list. */
function matches(world: World, group: SandboxGroup, filters: ChatGroupFilters, uid: string): boolean {
  const { archived, pinned, type, searchString = '', state, claimed, createdByUser } = filters
  const current = casesOf(world, group.group_uid)
  // If no team has the case any more, its creator still finds it by the last one.
  const cases = current.length ? current : allCasesOf(world, group.group_uid).slice(-1)
  const names = group.members.map((member) => world.people.get(member.user_uid)?.fullName)
  const text = searchable([group.label, ...names, ...cases.map((one) => one.subject)].join(' '))
  return (
    (archived === undefined || archived === !!entryOf(group, uid)?.hidden) &&
    (!pinned || !!group.solo || pinnedBy(world, uid).includes(group.group_uid)) &&
    (!type || (type === 'multi') === group.multi) &&
    text.includes(searchable(searchString.trim())) &&
    (!state?.length || cases.some((one) => state.includes(one.state))) &&
    (claimed === undefined || cases.some((one) => claimed === !!one.claimed_by)) &&
    (!createdByUser || group.creator_uid === uid)
  )
}

function setPin(world: World, { item_type, context_id, item_id }: Pin, me: string, isPinned: boolean) {
  if (item_type === 'chat_group') {
    const others = pinnedBy(world, me).filter((group_uid) => group_uid !== item_id)
    const pinnedMsgGroups = isPinned ? [...others, item_id] : others
    const { user_attr } = world.accounts.get(me)!.own
    changeProfile(world, me, { own: { user_attr: { ...user_attr, pinnedMsgGroups } } })
    return {}
  }
  if (!threadPeople(world, context_id).includes(me)) return noGroup
  pinFile(world, item_id, isPinned ? me : null)
  const holds = ({ body }: ThreadMessage) => !!body.attachedMedia?.some((file) => file.file_uid === item_id)
  const withPin = <M extends ThreadMessage>(message: M): M => {
    const mark = (file: Partial<FileObj>) =>
      file.file_uid === item_id ? { ...file, pinned: isPinned } : file
    message.body = { ...message.body, attachedMedia: message.body.attachedMedia?.map(mark) }
    return message
  }
  const people = threadPeople(world, context_id)
  for (const message of world.messages.get(context_id)?.filter(holds) ?? [])
    world.push(people, 'updated-chat-message', withPin(message))
  for (const message of world.teamMessages.get(context_id)?.filter(holds) ?? [])
    world.push(people, 'updated-team-message', withPin(message))
  return {}
}

export function groupCommands(world: World): Pick<Handlers<MessageRequests>, GroupRequest> {
  const isIn = (group: SandboxGroup, uid: string) =>
    group.is_case ? groupPeople(world, group).includes(uid) : !!entryOf(group, uid)

  const listed = (groups: SandboxGroup[], uid: string) => ({
    data: groups.map((group) => groupFor(world, group, uid)),
    cases: groups.flatMap((group) => casesOf(world, group.group_uid).map((one) => caseFor(world, one))),
  })

  /**
   * Wraps a handler so that it refuses users who do not take part. Afterwards the conversation is pushed to
   * everybody in it.
   */
  const inGroup =
    <P extends { group_uid: string }>(
      act: (group: SandboxGroup, payload: P, me: string) => string[] | void,
    ) =>
    (payload: P, me: Asker) => {
      const group = world.groups.get(payload.group_uid)
      if (!group || !groupPeople(world, group).includes(me.uid)) return noGroup
      const alsoTo = act(group, payload, me.uid) ?? []
      pushGroup(world, group, alsoTo)
      pushUnreads(world, [me.uid, ...alsoTo])
      return {}
    }

  /** Archives or restores a conversation for the user, also after they have left it. */
  const setHidden =
    (hidden: boolean) =>
    ({ group_uid }: { group_uid: string }, me: Asker) => {
      const group = world.groups.get(group_uid)
      const entry = group && entryOf(group, me.uid)
      if (!entry) return noGroup
      entry.hidden = hidden
      pushGroup(world, group, [me.uid])
      pushUnreads(world, [me.uid])
      return {}
    }

  const isContact = (a: string, b: string) => !!world.contacts.get(a)?.has(b)

  const withExactly = (people: string[]) => (group: SandboxGroup) =>
    !group.is_case &&
    !group.solo &&
    group.members.length === people.length &&
    group.members.every((member) => !member.removed && people.includes(member.user_uid))

  return {
    'my-chat-groups': ({ group_uid, cases = false, filters = {} }, me) => {
      const groups = [...world.groups.values()].filter((group) => isIn(group, me.uid))
      if (group_uid)
        return listed(
          groups.filter((group) => group.group_uid === group_uid),
          me.uid,
        )
      const found = groups
        .filter((group) => group.is_case === cases && matches(world, group, filters, me.uid))
        .sort((a, b) => b.last_message_timestamp - a.last_message_timestamp)
      const from = found.findIndex((group) => group.group_uid === filters.olderThan?.group_uid) + 1
      const end = from + pageSize
      return { ...listed(found.slice(from, end), me.uid), hasMore: end < found.length }
    },
    'my-chat-groups-for-members': ({ members }, me) =>
      listed([...world.groups.values()].filter(withExactly([...members, me.uid])), me.uid),

    'create-chat': (uids, me) => {
      const people = [...new Set([me.uid, ...uids])]
      if (people.length < 2 || !people.every((uid) => world.people.has(uid)))
        return { error: 'Nobody to chat with' }
      const known = people.length === 2 && [...world.groups.values()].find(withExactly(people))
      const group =
        known ||
        openGroup(world, {
          creator_uid: me.uid,
          members: people.map((user_uid) => ({
            user_uid,
            approved: user_uid === me.uid || isContact(me.uid, user_uid),
          })),
        })
      pushGroup(world, group)
      return { data: { group_uid: group.group_uid } }
    },
    'solo-chat-group': (_, me) => {
      const known = [...world.groups.values()].find((group) => group.solo === me.uid)
      pushGroup(world, known ?? openGroup(world, { solo: me.uid, members: [{ user_uid: me.uid }] }))
      return {}
    },

    'group-chat-hide': setHidden(true),
    'group-chat-unhide': setHidden(false),
    'group-approve': inGroup((group, _, me) => {
      Object.assign(entryOf(group, me)!, { approved: true, hidden: false })
    }),
    'chat-group-lock': inGroup((group, { lock }, me) => {
      entryOf(group, me)!.locked = lock
    }),
    'chat-group-meta': inGroup((group, { label, image }) => {
      if (label !== undefined) group.label = label?.trim() || null
      if (image && storeDataUrl(world, `group_image/${group.group_uid}`, image))
        group.image_hash = randomUUID()
    }),
    'chat-group-add-member': inGroup((group, { user_uids }, me) => {
      const takesPart = (uid: string) => entryOf(group, uid) && !entryOf(group, uid)!.removed
      const newcomers = user_uids.filter((uid) => !takesPart(uid))
      if (!newcomers.length) return
      for (const user_uid of newcomers) {
        const known = entryOf(group, user_uid)
        if (known) Object.assign(known, { removed: false, removed_at: undefined, hidden: false })
        else group.members.push({ user_uid, last_read: 0, approved: isContact(me, user_uid) })
      }
      group.multi = true
      const added = newcomers.map(userToken).join(', ')
      postMessage(world, group.group_uid, me, { logs: [`${userToken(me)} added ${added}`] })
    }),
    'chat-group-remove-member': inGroup((group, { rm_user_uid }, me) => {
      const member = entryOf(group, rm_user_uid)
      if (!member) return undefined
      const log = me === rm_user_uid ? 'left the group' : `removed ${userToken(rm_user_uid)}`
      const { timestamp } = postMessage(world, group.group_uid, me, { logs: [`${userToken(me)} ${log}`] })
      Object.assign(member, { removed: true, removed_at: timestamp })
      return [rm_user_uid]
    }),

    'item-pin': (pin, me) => setPin(world, pin, me.uid, true),
    'item-unpin': (pin, me) => setPin(world, pin, me.uid, false),

    'mark-group-read': (group_uid, { uid: user_uid }) => {
      const group = world.groups.get(group_uid)
      if (!group || !isIn(group, user_uid)) return
      const last_read = readNow(world, world.messages.get(group_uid)?.at(-1))
      memberOf(group, user_uid).last_read = last_read
      world.push(groupPeople(world, group), 'chat-last-read', { group_uid, user_uid, last_read })
      pushUnreads(world, [user_uid])
    },
  }
}
