import type { ChunkQuery } from '../../src/core/protocol/messages'
import type { NotificationPayload, Unreads } from '../../src/core/protocol/unreads'
import type {
  AttachedMedia,
  ChatMessage,
  MessageBody,
  TeamMessage,
  ThreadMessage,
} from '../../src/core/records/messages'
import type { SandboxCase } from '../cases/case-records'
import { casesOf } from '../cases/case-records'
import { isTeamMember, teamMembers, teamsOf } from '../teams/team-records'
import { pushUnreads } from '../unreads'
import type { World } from '../world'

import type { SandboxGroup } from './group-records'
import { endingWith, groupPeople, memberOf, openCaseGroup, pushGroup } from './group-records'
/**
 * Inserts a message by its time. The seed data is written subject by subject, so the ids of later messages
 * are raised.
 */
function insert<M extends ThreadMessage>(
  world: World,
  messages: M[],
  thread: Omit<M, keyof ThreadMessage>,
  user_uid: string | null,
  body: MessageBody,
  timestamp: number,
): M {
  const at = messages.findLastIndex((message) => message.timestamp <= timestamp) + 1
  const before = messages[at - 1]?.msg_id ?? 0
  const step = 1 + (world.skippedIds?.() ?? 0)
  for (const later of messages.slice(at)) {
    later.msg_id += step
    const { meta } = later.body
    if (meta?.reply && meta.reply > before) meta.reply += step
  }
  const known = {
    msg_id: before + step,
    user_uid,
    body,
    timestamp,
    history: [],
    edit_timestamp: null,
    pending: false,
  }
  const message = { ...known, ...thread } as unknown as M
  messages.splice(at, 0, message)
  return message
}

/** Posts an automatic reply of a team. */
export function postFromTeam(world: World, group_uid: string, fromTeam: string, message: string): void {
  const group = openCaseGroup(world, group_uid)
  const messages = world.messages.get(group_uid)!
  const body = { type: 'MESSAGE_FROM_TEAM', fromTeam, message }
  const sent = insert<ChatMessage>(world, messages, { group_uid }, null, body, world.now())
  Object.assign(group, endingWith(sent), { first_msg_id: messages[0]!.msg_id })
  const people = groupPeople(world, group)
  world.push(people, 'new-chat-message', sent)
  pushGroup(world, group)
  pushUnreads(world, people)
}

/** Adds a message without pushing anything, as the seed data needs it. */
export function addMessage(
  world: World,
  group_uid: string,
  user_uid: string,
  body: MessageBody,
  timestamp = world.now(),
): ChatMessage {
  const group = openCaseGroup(world, group_uid)
  const messages = world.messages.get(group_uid)!
  const message = insert<ChatMessage>(world, messages, { group_uid }, user_uid, body, timestamp)
  Object.assign(group, endingWith(messages.at(-1)), { first_msg_id: messages[0]!.msg_id })
  const author = memberOf(group, user_uid)
  author.last_read = Math.max(author.last_read ?? 0, timestamp)
  return message
}

/** Adds a message to the chat of a team without pushing anything. */
export function addTeamMessage(
  world: World,
  team_uid: string,
  user_uid: string,
  body: MessageBody,
  timestamp = world.now(),
): TeamMessage {
  const messages = world.teamMessages.get(team_uid) ?? []
  world.teamMessages.set(team_uid, messages)
  const message = insert<TeamMessage>(world, messages, { team_uid }, user_uid, body, timestamp)
  const team = world.teams.get(team_uid)!
  const last = messages.at(-1)!
  Object.assign(team, {
    first_msg_id: messages[0]!.msg_id,
    last_msg_id: last.msg_id,
    last_message_timestamp: last.timestamp,
  })
  const author = team.members.find((member) => member.user_uid === user_uid)
  if (author) author.last_read = Math.max(author.last_read ?? 0, timestamp)
  return message
}

/** Gives the body of a message with files. Its text is the note and a summary. */
export function mediaBody({ files = [], note }: AttachedMedia): MessageBody {
  const summary = `Uploaded ${files.length === 1 ? '1 file' : `${files.length} files`}`
  return { attachedMedia: files, message: note?.trim() ? `${note.trim()} | ${summary}` : summary }
}

/** Gives the text of a message as a notification shows it. */
const plainText = (world: World, { message, attachedMedia }: MessageBody) =>
  message?.replace(/\{(@?)user_uid:([^}:]+)[^}]*\}/g, (_, at, uid) => at + world.people.get(uid)?.fullName) ??
  (attachedMedia ? 'Shared media' : '')

/** Whether a person wrote the message. Only such messages cause a notification. */
const isSaid = ({ type, logs, callObj }: MessageBody) => !type && !logs && !callObj

/**
 * Gives the users whose unread messages change with a new one: readers who had read everything, and the
 * author if they had not.
 */
const whoseUnreadsChange = (people: string[], author: string, isBehind: (uid: string) => boolean) =>
  people.filter((uid) => isBehind(uid) === (uid === author))

/** Gives the case through which this user follows a conversation. */
function caseOf(world: World, cases: SandboxCase[], uid: string) {
  const one = cases.find(({ team_uid }) => isTeamMember(world, team_uid, uid)) ?? cases[0]
  if (!one) return undefined
  const { team_uid, case_id, individual_uid } = one
  const isTeamCase = one.user_uid !== uid
  return { team_uid, case_id, isTeamCase, ...(isTeamCase && { individual_uid }) }
}

/** Whether the user wants notifications now, and those of the team. */
const wantsNotice = (world: World, uid: string, team_uid?: string) =>
  (world.accounts.get(uid)?.settings.pause_notifications_timestamp ?? 0) <= world.now() &&
  world.teamNotifications.get(`${uid}:${team_uid}`)?.notify !== 'NO'

/** Sends a notification to each of these users who wants it. Guests get links to the guest app. */
export function notify(world: World, people: string[], { data, ...payload }: NotificationPayload): void {
  const [one] = casesOf(world, data.group_uid ?? '')
  for (const uid of people.filter((person) => wantsNotice(world, person, data.team_uid))) {
    const forGuest = one &&
      world.people.get(uid)?.is_guest && { is_guest_link: true, original_team_uid: one.team_uid }
    world.push([uid], 'direct-notify', { ...payload, data: { ...data, ...forGuest } })
  }
}

/** Posts a message now. The other members are notified with its text or with `notice`. */
export function postMessage(
  world: World,
  group_uid: string,
  user_uid: string,
  body: MessageBody,
  { key, notice = isSaid(body) ? plainText(world, body) : undefined }: { key?: number; notice?: string } = {},
): ChatMessage {
  const group = openCaseGroup(world, group_uid)
  for (const member of group.members) if (member.approved) member.hidden = false
  const people = groupPeople(world, group)
  const changed = whoseUnreadsChange(people, user_uid, (uid) => isUnread(world, group_uid, uid))
  const message = addMessage(world, group_uid, user_uid, body)
  if (key) message.key = key
  world.push(people, 'new-chat-message', message)
  pushGroup(world, group)
  pushUnreads(world, changed)

  const cases = casesOf(world, group_uid)
  const title = world.people.get(user_uid)?.fullName ?? ''
  for (const uid of people) {
    if (uid === user_uid || notice === undefined) continue
    const inCase = caseOf(world, cases, uid)
    const data = { type: 'chat-message', group_uid, user_uid, msg_id: message.msg_id, ...inCase }
    notify(world, [uid], { title, body: notice, data })
  }
  return message
}

/** Posts a message in the chat of a team now. */
export function postTeamMessage(
  world: World,
  team_uid: string,
  user_uid: string,
  body: MessageBody,
  key?: number,
): TeamMessage {
  const people = teamMembers(world, team_uid)
  const changed = whoseUnreadsChange(people, user_uid, (uid) => isTeamUnread(world, team_uid, uid))
  const message = addTeamMessage(world, team_uid, user_uid, body)
  if (key) message.key = key
  world.push(people, 'new-team-message', message)
  pushUnreads(world, changed)

  const muted = new Set(
    world.teams.get(team_uid)!.members.flatMap((member) => (member.mute ? member.user_uid : [])),
  )
  const told = people.filter((uid) => uid !== user_uid && !muted.has(uid) && isSaid(body))
  notify(world, told, {
    title: `${world.people.get(user_uid)?.fullName} in ${world.teams.get(team_uid)?.name}`,
    body: plainText(world, body),
    data: { type: 'team-message', team_uid, user_uid, msg_id: message.msg_id },
  })
  return message
}

/** Changes a message and keeps the old version in its history. */
export function editMessage(world: World, message: ThreadMessage, body: MessageBody): void {
  const { history, edit_timestamp, timestamp } = message
  message.history = [...history, { body: message.body, timestamp: edit_timestamp ?? timestamp }]
  message.edit_timestamp = world.now()
  for (const { file_uid, deleted } of body.attachedMedia ?? []) {
    const file = world.files.get(file_uid ?? '')
    if (file && deleted) file.deleted = true
  }
  message.body = {
    ...message.body,
    ...body,
    ...(body.attachedMedia && { attachedMedia: body.attachedMedia.filter((file) => !file.deleted) }),
  }
}

/** Gives a time after the newest message, for marking a thread as read. */
export const readNow = (world: World, last?: ThreadMessage): number =>
  Math.max(world.now(), (last?.timestamp ?? 0) + 1)

const pageSize = 50

/** Gives the requested part of a thread. */
export function chunkOf<M extends ThreadMessage>(messages: M[], query: ChunkQuery): M[] {
  const { aroundMsgId, beforeMsgId, sinceMsgId, limit = pageSize } = query
  if (sinceMsgId) return messages.filter(({ msg_id }) => msg_id > sinceMsgId).slice(0, limit)
  if (beforeMsgId) return messages.filter(({ msg_id }) => msg_id < beforeMsgId).slice(-limit)
  if (!aroundMsgId) return messages.slice(-limit)
  const at = messages.findIndex(({ msg_id }) => msg_id >= aroundMsgId)
  return at < 0 ? [] : messages.slice(Math.max(0, at - limit / 2), at + limit / 2)
}

/** Whether the last message is from another user and this user has not read it. */
export function isUnread(world: World, group_uid: string, uid: string): boolean {
  const group = world.groups.get(group_uid)
  const member = group?.members.find(({ user_uid }) => user_uid === uid)
  const last = group?.last_chats?.[0] as ChatMessage | undefined
  return !!last && last.user_uid !== uid && last.timestamp > (member?.last_read ?? 0)
}

/** Gives the conversations that this user has not read, without cases. */
export function unreadMessages(world: World, uid: string): Pick<Unreads, 'groups'> {
  const unread = [...world.groups.values()].filter(
    (group) =>
      !group.is_case &&
      group.members.some((member) => member.user_uid === uid && !member.hidden && !member.removed) &&
      isUnread(world, group.group_uid, uid),
  )
  const uids = (groups: SandboxGroup[]) => groups.map((group) => group.group_uid)
  return {
    groups: {
      all: uids(unread),
      single: uids(unread.filter((group) => !group.multi)),
      multi: uids(unread.filter((group) => group.multi)),
    },
  }
}

function isTeamUnread(world: World, team_uid: string, uid: string): boolean {
  const member = world.teams.get(team_uid)?.members.find(({ user_uid }) => user_uid === uid)
  const last = world.teamMessages.get(team_uid)?.at(-1)
  return !!last && last.user_uid !== uid && last.timestamp > (member?.last_read ?? 0)
}

/** Gives the teams whose chat this user has not read. */
export const unreadTeamChats = (world: World, uid: string): string[] =>
  teamsOf(world, uid)
    .map((team) => team.team_uid)
    .filter((team_uid) => isTeamUnread(world, team_uid, uid))
