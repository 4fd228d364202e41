/*
 * Runs the message handlers against a seeded sandbox world, without a server or client. Each test
 * calls `setUp` for a world of its own, sends requests through `ask` as a chosen person, and then
 * looks at the answers, the stored threads and the recipients that the mocked `push` recorded. The
 * steps within a test build on each other, so their order matters.
 */
import { expect, it, vi } from 'vitest'
import type { MessageRequests } from '../../src/core/protocol/messages'
import { createWorld } from '../create-world'
import { unreadMessages } from './message-records'
import { messagesHandlers } from './messages'
import { personUid } from '../account/people'
import { uidOf } from '../uid'

const ward = uidOf('group:ward-7b')
const amelia = personUid('amelia')

const setUp = () => {
  const push = vi.fn<Parameters<typeof createWorld>[0]['push']>()
  const world = createWorld({ push, endSessions: () => {}, now: () => Date.now(), tell: () => {} })
  const handlers = messagesHandlers(world)
  const ask = async <N extends keyof MessageRequests>(
    name: N,
    data: MessageRequests[N]['data'],
    person = 'amelia',
  ) => handlers[name](data, { uid: personUid(person), token: '' })
  /** Gives the recipients of the latest push with this name. */
  const told = (event: string) => [...(push.mock.calls.findLast(([, name]) => name === event)?.[0] ?? [])]
  return { world, ask, told }
}

it("starts with Amelia's conversations in their order, three of them unread", async () => {
  const { world, ask } = setUp()
  const { data: groups = [], hasMore } = await ask('my-chat-groups', {
    cases: false,
    filters: { archived: false },
  })
  // Solo conversations drop out through the empty list. A conversation without a label goes by the
  // first names of its other members, which is why "Leila" stands beside "Ward 7B Respiratory".
  const names = groups.flatMap(({ solo, label, members }) => {
    if (solo) return []
    const others = members!.filter(({ user_uid }) => user_uid !== amelia)
    return label ?? others.map(({ user_uid }) => world.people.get(user_uid)!.first_name).join()
  })
  expect(names.slice(0, 6)).toEqual([
    'Ward 7B Respiratory',
    'Leila',
    'Night handover',
    'Hana',
    'Dialysis Tuesday list',
    'Owen',
  ])
  expect(hasMore).toBe(true)
  expect(unreadMessages(world, amelia).groups.all).toHaveLength(3)

  const { data: talk = [] } = await ask('chat-history', { group_uid: ward })
  // The seven messages are those of day 0 in `wardTalk`: 7:48 is quoted, 7:58 carries the case,
  // and 8:02 answers 7:48. A line added at the end of that talk shifts all three.
  const [quoted, , newCase, answer] = talk.slice(-7)
  expect(answer!.body.meta!.reply).toBe(quoted!.msg_id)
  expect(world.cases.get(newCase!.body.case_key!)?.subject).toBe('Bed 12: hypercapnic failure, ICU review')
  for (const messages of [...world.messages.values(), ...world.teamMessages.values()]) {
    expect(messages.map(({ msg_id }) => msg_id)).toEqual(messages.map((_, index) => index + 1))
    expect(messages.map(({ timestamp }) => timestamp)).toEqual(
      messages.map(({ timestamp }) => timestamp).sort(),
    )
  }
})

it('stores a repeated message once, and pushes every change to all members', async () => {
  const { world, ask, told } = setUp()
  const before = world.messages.get(ward)!.length
  const message = { group_uid: ward, message: 'Bed 4 at 9:15', key: 5 }
  await ask('send-chat-message', message)
  // The same author and key mean a retry, so nothing is stored and only the sender is told again.
  await ask('send-chat-message', message)
  expect(told('new-chat-message')).toEqual([amelia])
  // Tom's message has the same key but another author, so it counts as new: two stored messages
  // from three requests.
  await ask('send-chat-message', message, 'tom')
  expect(world.messages.get(ward)).toHaveLength(before + 2)
  // The `&&` hands over the second list only if the first is not empty; otherwise the number 0
  // reaches `toHaveLength` and fails.
  expect(told('new-chat-group').length && told('new-chat-message')).toHaveLength(6)
  expect(unreadMessages(world, amelia).groups.multi).toContain(ward)
  await ask('mark-group-read', ward)
  expect(unreadMessages(world, amelia).groups.multi).not.toContain(ward)

  // Ids count up from 1 in each thread, so `before + 1` is Amelia's message, which Tom may not
  // edit.
  const edit = { group_uid: ward, msg_id: before + 1, body: { message: 'Bed 6 at 9:15' } }
  expect(await ask('edit-chat-message', edit, 'tom')).toHaveProperty('error')
  await ask('edit-chat-message', edit)
  const { data } = await ask('get-chat-message', { group_uid: ward, msg_id: before + 1 }, 'mei')
  expect(data).toMatchObject({
    body: { message: 'Bed 6 at 9:15' },
    history: [{ body: { message: 'Bed 4 at 9:15' } }],
  })
})

it('refuses reading and writing to removed members', async () => {
  const { ask, told } = setUp()
  const newest = async () => (await ask('chat-history', { group_uid: ward }, 'tom')).data?.at(-1)?.body
  await ask('chat-group-remove-member', { group_uid: ward, rm_user_uid: personUid('tom') })
  await ask('send-chat-message', { group_uid: ward, message: 'Between us', key: 1 })
  expect(told('new-chat-message')).not.toContain(personUid('tom'))
  // For Tom the thread must end with a log entry, not with the message sent after his removal.
  expect(await newest()).toHaveProperty('logs')
  expect(
    await ask('send-chat-message', { group_uid: ward, message: 'Hello?', key: 1 }, 'tom'),
  ).toHaveProperty('error')
  const { data: [group] = [] } = await ask('my-chat-groups', { group_uid: ward }, 'tom')
  expect(group!.last_chats![0]!.body).toHaveProperty('logs')
  expect((await ask('chat-history', { group_uid: ward }, 'hana')).data).toEqual([])
})
