import { nextTick, watch } from 'vue'
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import type { ChatGroup, ChatMember, ChatMessage } from '../records/messages'
import { forgetUser } from '../root-mixin'
import { _messages } from './messages'
import { testRoot } from './test-root'
import { emptyUnreads } from './unreads'
import { _users } from './users'

const uid = (name: string) => name.padEnd(36, '-')
const me = uid('Amelia')

beforeEach(() => {
  vi.useFakeTimers()
  for (const kind of ['warn', 'error', 'log'] as const) vi.spyOn(console, kind).mockImplementation(() => {})
})
afterEach(() => vi.useRealTimers())

const group = (
  name: string,
  people: string[],
  { lastId = 1, ...more }: Partial<ChatGroup> & { lastId?: number; mine?: Partial<ChatMember> } = {},
): Partial<ChatGroup> => ({
  group_uid: name,
  date_created: 1,
  multi: people.length > 1,
  members: [
    { user_uid: me, approved: true, ...more.mine },
    ...people.map((person) => ({ user_uid: uid(person), approved: true, last_read: 1 })),
  ],
  last_msg_id: lastId,
  last_message_timestamp: lastId,
  last_chats: [{ msg_id: lastId, timestamp: lastId, user_uid: me, body: { message: `${name} ${lastId}` } }],
  ...more,
})

const setUp = (answers: Parameters<typeof testRoot>[0]['answers'] = {}, members = {}) =>
  testRoot({
    slices: [_users, _messages],
    answers: {
      'get-contact-objs': (uids) => ({
        data: uids.map((user_uid) => ({ user_uid, first_name: user_uid.replace(/-+$/, ''), last_name: 'N' })),
      }),
      'my-chat-groups': { data: [] },
      'solo-chat-group': {},
      ...answers,
    },
    members: {
      userObj: { user_uid: me },
      userAttr: {},
      unreads: emptyUnreads(),
      casesStore: [],
      toActionCases: [],
      myTeams: [],
      bulkCaseInit: () => {},
      ...members,
    },
  })

describe('the list of conversations', () => {
  it('is sorted by the latest message and updates when names load', async () => {
    const { root } = setUp()
    root.knownChatThreadGroup('placeholder')
    root.pushChatGroup([
      group('notes', [], { solo: me }),
      group('direct', ['Tom'], { lastId: 2 }),
      group('people', ['Tom', 'Priya'], { lastId: 4 }),
      group('named', ['Tom', 'Mei'], { lastId: 3, label: 'Ward 7B' }),
      group('empty', ['Mei'], { last_chats: [], date_created: 5 }),
    ])
    const shown = () => root.myChatGroups.map(({ _label, _lastMessage }) => [_label, _lastMessage.text])
    expect(shown()[1]).toEqual(['', 'people 4'])
    await vi.advanceTimersByTimeAsync(50)
    expect(shown()).toEqual([
      ['Mei N', 'No messages.'],
      ['Tom, Priya', 'people 4'],
      ['Ward 7B', 'named 3'],
      ['Tom N', 'direct 2'],
    ])
  })

  it.each([
    ['(deleted)', { body: { message: '' }, history: [{ body: { message: '5 mg' }, timestamp: 1 }] }],
    ['(media added)', { body: { message: '', attachedMedia: [{ file_uid: 'film' }] } }],
    ['Started a call', { body: { callObj: {}, subtext: 'Started a call' } }],
  ])('tells of a last message without words: %s', (text, last: Partial<ChatMessage>) => {
    const { root } = setUp()
    root.pushChatGroup(group('ward', ['Tom'], { last_chats: [{ user_uid: uid('Tom'), ...last }] }))
    expect(root.myChatGroups[0]!._lastMessage.text).toBe(text)
  })

  it('hides the closing note of the team from guests', () => {
    const { root } = setUp({}, { userObj: { user_uid: me, is_guest: true } })
    const body = { type: 'CASE_CLOSING_NOTE', message: 'Possible neglect' }
    root.pushChatGroup(group('ward', ['Tom'], { last_chats: [{ user_uid: uid('Tom'), body }] }))
    expect(root.myChatGroups[0]!._lastMessage.text).not.toContain('neglect')
  })

  it('re-renders only what a push changes, and nothing when the same data come again', async () => {
    const { root, push } = setUp()
    const groups = [group('a', ['Tom'], { lastId: 9 }), group('b', ['Mei'], { lastId: 8 })]
    root.pushChatGroup(groups)
    await vi.advanceTimersByTimeAsync(50)
    const woken: string[] = []
    const [a, b] = root.myChatGroups
    watch(
      () => root.myChatGroups,
      () => woken.push('list'),
    )
    watch(
      () => [a!._lastMessage, a!._label],
      () => woken.push('a'),
    )
    watch(
      () => ({ ...b! }),
      () => woken.push('b'),
      { deep: true },
    )
    watch(
      () => a!.members[1]!.last_read,
      () => woken.push('reader'),
    )

    root.pushChatGroup(groups)
    await nextTick()
    expect(woken).toEqual([])
    push('new-chat-group', group('a', ['Tom'], { lastId: 10 }))
    await nextTick()
    expect(woken.splice(0)).toEqual(['a'])
    push('chat-last-read', { group_uid: 'a', user_uid: uid('Tom'), last_read: 10 })
    await nextTick()
    expect(woken.splice(0)).toEqual(['reader'])
    push('new-chat-group', group('b', ['Mei'], { lastId: 11 }))
    await nextTick()
    expect(woken.sort()).toEqual(['b', 'list'])
    expect(root.myChatGroups.map(({ group_uid }) => group_uid)).toEqual(['b', 'a'])
  })

  it('keeps the newest message when an older answer comes late', () => {
    const { root, push } = setUp()
    push('new-chat-group', group('a', ['Tom'], { lastId: 7 }))
    root.pushChatGroup(group('a', ['Tom', 'Mei'], { lastId: 6 }))
    expect(root.myChatGroups).toMatchObject([
      { last_msg_id: 7, last_message_timestamp: 7, _lastMessage: { text: 'a 7' }, _members: [{}, {}] },
    ])
  })

  it('shows the next message after the last one was edited', () => {
    const { root, push } = setUp()
    const message = (lastId: number, more: Partial<ChatMessage> = {}) =>
      ({ group_uid: 'a', ...group('a', [], { lastId }).last_chats![0], ...more }) as ChatMessage
    push('new-chat-group', group('a', ['Tom'], { lastId: 7 }))
    push('updated-chat-message', message(7, { edit_timestamp: 8 }))
    push('new-chat-message', message(9))
    push('new-chat-group', group('a', ['Tom'], { lastId: 9 }))
    expect(root.myChatGroups).toMatchObject([{ last_message_timestamp: 9, _lastMessage: { text: 'a 9' } }])
  })

  it('gives each caller its page, and sends equal requests once', async () => {
    const { root, sentData } = setUp({
      'my-chat-groups': ({ filters }) => ({
        data: [group(filters!.olderThan ? 'b' : 'a', ['Tom'])],
        hasMore: !filters!.olderThan,
      }),
    })
    await vi.advanceTimersByTimeAsync(0)
    const before = sentData('my-chat-groups').length
    const filters = { archived: false }
    const [first, same] = await Promise.all([
      root.getMyMessageGroups({ filters }),
      root.getMyMessageGroups({ filters }),
    ])
    const cursor = { group_uid: 'a', last_message_timestamp: 1 }
    expect(first).toMatchObject({ keys: ['a'], hasMore: true, lastLoaded: cursor })
    expect(same).toMatchObject(first)
    const next = await root.getMyMessageGroups({ filters: { ...filters, olderThan: first.lastLoaded } })
    expect(next).toMatchObject({ keys: ['b'], hasMore: false })
    expect(sentData('my-chat-groups')).toHaveLength(before + 2)
  })
})

it('lists case conversations by whether the user created them, claimed the case or has to act on it', () => {
  const claimed = { case_key: 'icu:1', group_uid: 'mine', claimed_by: me }
  const gone = { case_key: 'gone:1', _loadState: 'NOT_FOUND', claimed_by: me }
  const cases: Record<string, object> = { 'icu:1': claimed, 'icu:2': { case_key: 'icu:2' }, 'gone:1': gone }
  const knownCase = (keys: string | string[]) =>
    typeof keys === 'string' ? cases[keys] : keys.map((key) => cases[key])
  const { root } = setUp({}, { knownCase, toActionCases: [{ group_uid: 'asked' }] })
  const about = (name: string, more: Partial<ChatGroup>) => group(name, ['Tom'], { is_case: true, ...more })
  root.pushChatGroup([
    about('mine', { case_keys: ['gone:1', 'icu:1'], creator_uid: me, lastId: 3 } as Partial<ChatGroup>),
    about('asked', { case_keys: ['icu:2'], creator_uid: uid('Tom') }),
    about('lost', { last_known_case_key: 'icu:2', creator_uid: me }),
    about('other', { creator_uid: uid('Tom') }),
    about('without a team', { case_keys: ['gone:1'], creator_uid: me }),
  ])
  const uids = (threads: ChatGroup[]) => threads.map(({ group_uid }) => group_uid)
  expect(root.myChatGroups).toEqual([])
  expect(uids(root.allCaseThreads)).toEqual(['mine', 'asked', 'lost', 'other', 'without a team'])
  expect(uids(root.teamCaseThreads)).toEqual(['mine', 'asked'])
  expect(uids(root.caseThreads)).toEqual(['mine', 'lost', 'without a team'])
  expect(root.caseThreads[0]!.cases).toEqual([claimed])
  expect(root.caseThreads.map((thread) => thread._caseObjMissingTeams)).toEqual([
    undefined,
    { case_key: 'icu:2' },
    gone,
  ])
})

it('sorts pinned conversations by name, and unpins an archived one once', async () => {
  const unpinMsgGroup = vi.fn(async () => root.pushChatGroup(root.myChatGroups))
  const { root } = setUp({}, { userAttr: { pinnedMsgGroups: ['z', 'a', 'gone'] }, unpinMsgGroup })
  root.pushChatGroup([group('a', ['Tom'], { label: 'A' }), group('z', ['Tom'], { label: 'Z' })])
  expect(root.pinnedMsgGroups.map(({ _s, _pinned }) => [_s, _pinned])).toEqual([
    ['A', true],
    ['Z', true],
  ])
  root.pushChatGroup(group('a', ['Tom'], { label: 'A', mine: { hidden: true } }))
  expect(unpinMsgGroup.mock.calls).toEqual([['a']])
  expect(root.myChatGroups).toMatchObject([
    { group_uid: 'a', _pinned: false, isArchived: true },
    { group_uid: 'z', _pinned: true },
  ])
})

it('loads a conversation that was pinned on another device', async () => {
  const { root, answers } = setUp()
  root.trigger('connected')
  await vi.advanceTimersByTimeAsync(0)
  answers['my-chat-groups'] = ({ group_uid }) => ({ data: group_uid ? [group(group_uid, ['Tom'])] : [] })
  root.userAttr.pinnedMsgGroups = ['a']
  await vi.advanceTimersByTimeAsync(100)
  expect(root.pinnedMsgGroups).toMatchObject([{ group_uid: 'a', _pinned: true }])
})

it('asks for an unknown conversation once, and again only after a reconnect', async () => {
  const { root, answers, sentData } = setUp()
  const asked = () => sentData('my-chat-groups').filter((query) => query.group_uid === 'a').length
  for (let look = 0; look < 3; look++) {
    root.knownChatThreadGroup('a')
    await vi.advanceTimersByTimeAsync(100)
  }
  expect(asked()).toBe(1)
  answers['my-chat-groups'] = ({ group_uid }) => ({ data: group_uid ? [group(group_uid, ['Tom'])] : [] })
  root.trigger('connected')
  await vi.advanceTimersByTimeAsync(100)
  expect(asked()).toBe(2)
  expect(root.knownChatThreadGroup('a')._members).toHaveLength(1)
})

it('stores no more of a long answer after the user signs out', async () => {
  const many = Array.from({ length: 700 }, (_, at) => group(`${at}`, ['Tom']))
  const { root } = setUp({ 'my-chat-groups': { data: many } })
  root.trigger('connected')
  while (!root.chatThreadGroupsStore.length) await Promise.resolve()
  forgetUser(root)
  await vi.advanceTimersByTimeAsync(10)
  expect(root.chatThreadGroupsStore).toEqual([])
})

it('updates the members of an open conversation after a reconnect', async () => {
  const { root, answers } = setUp({
    'chat-history': { data: [{ group_uid: 'a', msg_id: 1 } as ChatMessage] },
  })
  root.pushChatGroup(group('a', ['Tom']))
  root.groupMessages('a')
  await vi.advanceTimersByTimeAsync(0)
  answers['my-chat-groups'] = ({ group_uid }) => ({ data: group_uid ? [group('a', ['Tom', 'Mei'])] : [] })
  root.trigger('connected')
  root.groupMessages('a')
  await vi.advanceTimersByTimeAsync(50)
  expect(root.knownChatThreadGroup('a')._members).toHaveLength(2)
})

it('asks again for a conversation that was removed since it was looked up', async () => {
  const { root } = setUp({
    'my-chat-groups': ({ group_uid }) => ({ data: group_uid ? [group(group_uid, ['Tom'])] : [] }),
  })
  for (let visit = 0; visit < 2; visit++) {
    root.knownChatThreadGroup('a')
    await vi.advanceTimersByTimeAsync(100)
    expect(root.knownChatThreadGroup('a')._members).toHaveLength(1)
    root._chatRemoveGroup('a')
  }
})

it('unhides a conversation when the user opens it, even if it is not loaded yet', async () => {
  const { root, sentData } = setUp({
    'create-chat': { data: { group_uid: 'a' } },
    'my-chat-groups': ({ group_uid }) => ({
      data: group_uid ? [group(group_uid, ['Tom'], { mine: { hidden: true } })] : [],
    }),
    'group-chat-unhide': {},
  })
  await root.newChatGroup([uid('Tom')])
  await vi.advanceTimersByTimeAsync(0)
  expect(sentData('group-chat-unhide')).toEqual([{ group_uid: 'a' }])
})

it('clears the text of a message when its last file is deleted', async () => {
  const { root, sentData } = setUp({ 'edit-chat-message': {} })
  const files = [{ file_uid: 'x', deleted: true }, { file_uid: 'y' }]
  for (const attachedMedia of [files, files.slice(0, 1)])
    await root.editChatMessage('a', 1, { message: 'Film <1>', attachedMedia })
  expect(sentData('edit-chat-message').map(({ body }) => body.message)).toEqual(['Film &lt;1&gt;', ''])
})
