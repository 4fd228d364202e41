import { unique } from '@/core/list'
import type { KnownUser } from '@/core/records/people'

/** Mentions all users of the pool, or those of them who are online. */
export interface GroupMention {
  isGroup: true
  fullName: 'all' | 'online'
  groupUids: string
  groupLength: number
}

/** `dullState`: the user belongs to the thread, but does not take part at the moment. */
export type Mention = GroupMention | (KnownUser & { isGroup?: undefined; dullState?: 'inactive' })

const isAvailable = ({ online, online_status }: KnownUser) =>
  online && (online_status?.type ?? 'AVAILABLE') === 'AVAILABLE'

const groupMention = (fullName: GroupMention['fullName'], members: KnownUser[]): GroupMention => ({
  isGroup: true,
  fullName,
  groupUids: members.map(({ user_uid }) => user_uid).join(),
  groupLength: members.length,
})

const groupMentions = (members: KnownUser[]) => [
  groupMention('all', members),
  groupMention('online', members.filter(isAvailable)),
]

const active = (pool: KnownUser[] | null) => (pool ?? []).filter((user) => !user.deactivated)

export function displayMentionsPool(pool: KnownUser[] | null): Mention[] {
  const members = active(pool)
  return pool ? [...members, ...groupMentions(members)] : []
}

/** Gives the token that stands for a mention in the text of a message. */
export const mentionToken = (mention: Mention): string =>
  mention.isGroup
    ? `{@${mention.fullName}:${mention.groupLength}:${mention.groupUids}:${mention.fullName}}`
    : `{@user_uid:${mention.user_uid}:${mention.fullName.replace(/[{}]/g, '')}}`

/** Updates "all" and "online" in a text to the users who belong to them now. */
export function strUpdateGroupMentions(text: string, pool: KnownUser[] | null): string {
  const groups = groupMentions(active(pool))
  return text.replace(/\{@(all|online):\d+:[0-9a-f,-]*:[^}]*\}/g, (_, kind) =>
    mentionToken(groups.find(({ fullName }) => fullName === kind)!),
  )
}

/** Gives the users whom a text mentions, alone or in a group. */
export const mentionedUids = (text: string): string[] =>
  unique([
    ...[...text.matchAll(/\{@user_uid:([0-9a-f-]{36}):/g)].map(([, uid]) => uid!),
    ...[...text.matchAll(/\{@(?:all|online):\d+:([0-9a-f,-]*):/g)].flatMap(([, uids]) =>
      uids!.split(',').filter(Boolean),
    ),
  ])
