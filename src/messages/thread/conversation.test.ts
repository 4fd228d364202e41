/*
 * Checks the texts around a conversation: the notice over the composer, the heading and the status
 * of the other person. Conversations are written as short strings, which groupOf turns into
 * records, and the names come from one small table of people. So each case shows only what matters
 * to it.
 */
import { expect, test } from 'vitest'
import type { ChatGroup, ChatMember } from '@/core/records/messages'
import { ChatThreadGroups } from '@/core/records/messages'
import type { KnownUser } from '@/core/records/people'
import type { Root } from '@/core/root'
import { chatDisabledOverlayMessage } from '@/threads/members'
import { awayUser, titleState } from './conversation'

const people: Record<string, Partial<KnownUser>> = {
  anna: { first_name: 'Anna', fullName: 'Anna Berg', online: true },
  ben: { first_name: 'Ben', fullName: 'Ben Cole', deactivated: true },
}
const root = {
  userObj: { user_uid: 'me' },
  knownUser: (uid: string) => people[uid],
} as unknown as Root

/** Makes a conversation from its members, written as "me anna:locked", and other fields. */
function groupOf(people: string, known: Partial<ChatGroup> = {}): ChatGroup {
  const members = people.split(' ').map((person): ChatMember => {
    // "anna:locked" becomes user_uid "anna" with approved and locked both true; several marks can
    // follow one another.
    const [user_uid = '', ...marks] = person.split(':')
    return { user_uid, approved: true, ...Object.fromEntries(marks.map((mark) => [mark, true])) }
  })
  // The underscored fields are derived here from the members, without the user and removed members
  // in _members. The known fields come last, so a case can override them.
  return ChatThreadGroups([]).upsert({
    group_uid: 'g',
    members,
    _members: members.filter((member) => !member.removed && member.user_uid !== 'me'),
    _locked: members.some((member) => member.locked),
    ...known,
  })
}

const others = (group: ChatGroup) => group._members.map(({ user_uid }) => people[user_uid] as KnownUser)

// The user's own lock is named before Ben's deactivation. With isWithTeam the deactivation gives
// no notice, but a lock by Ben still does.
test.each<[string | null, string, Partial<ChatGroup>?, isWithTeam?: boolean]>([
  [null, 'me anna'],
  ['You and Anna have locked this chat', 'me:locked anna:locked'],
  ['You have locked this chat', 'me:locked anna'],
  ['Anna has locked this chat', 'me anna:locked'],
  ['Ben is deactivated', 'me ben'],
  [null, 'me ben', {}, true],
  ['Ben has locked this chat', 'me ben:locked', {}, true],
  ['You have locked this chat', 'me:locked ben'],
  [null, 'me', { multi: true }],
  ['No remaining users are in this group', 'me:removed', { multi: true, _myRemoved: true }],
  ['You have been removed from this chat', 'me:removed anna', { multi: true, _myRemoved: true }],
])('shows "%s" over the composer for %s %o', (message, people, known, isWithTeam) => {
  expect(chatDisabledOverlayMessage(root, groupOf(people, known), isWithTeam)).toBe(message)
})

// The label " Ward " is trimmed and becomes the title, which moves the two names to the subtitle
// "(2) Anna, Ben". Once Anna is removed nobody else is left, and the notice replaces even the
// label.
test.each<[string, string | undefined, string, Partial<ChatGroup>?]>([
  ['Anna Berg', undefined, 'me anna'],
  ['Anna, Ben', undefined, 'me anna ben', { multi: true }],
  ['Ward', '(2) Anna, Ben', 'me anna ben', { multi: true, label: ' Ward ' }],
  ['Only you are in this group', undefined, 'me anna:removed', { multi: true, label: 'Ward' }],
  ['Notes', 'private', 'me', { solo: 'me' }],
])('is headed "%s", "%s" for %s %o', (title, subTitle, people, known) => {
  const group = groupOf(people, known)
  const state = titleState(group, others(group))
  expect([state.title, state.subTitle]).toEqual([title, subTitle])
})

test('the status of the other person is shown when they are away, but not in groups', () => {
  const anna = { ...people.anna, online_status: { type: 'BUSY', text: 'In theatre' } } as KnownUser
  expect(awayUser(groupOf('me anna'), [anna])).toEqual({ name: 'Anna', status: 'BUSY', text: 'In theatre' })
  // Being offline outweighs the stored BUSY status and its text.
  expect(awayUser(groupOf('me anna'), [{ ...anna, online: false }])?.text).toBe('Offline')
  // Online without an online_status counts as present, so there is nothing to show.
  expect(awayUser(groupOf('me anna'), [people.anna as KnownUser])).toBeUndefined()
  expect(awayUser(groupOf('me anna ben', { multi: true }), [anna])).toBeUndefined()
})
