import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { useActiveEnabledActions } from '../active-actions'
import type { DataOf, Envelope } from '../protocol'
import type { ChatMessage, MessageBody } from '../records/messages'
import { persist } from '../persist'
import { lostReply } from '../socket/messages'
import { groupThreads } from './chat-messages'
import { _messages } from './messages'
import { testRoot } from './test-root'
import { hasFailedMessage } from './thread-engine'

const group_uid = 'ward-7b'
const me = 'amelia'

beforeEach(() => {
  vi.useFakeTimers()
  persist.user = me
  for (const kind of ['warn', 'error', 'log'] as const) vi.spyOn(console, kind).mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  localStorage.clear()
  persist.user = null
})

/** One conversation, with a server whose answers and pushes the test controls. */
function conversation({ chunk = 4, held = 10 } = {}) {
  const stored: ChatMessage[] = []
  /** Answers that are held until the test releases them. */
  const waiting: (() => void)[] = []
  let isHolding = false
  let isLost = false
  let loads = 0

  const answer = <T>(data: T): Promise<Envelope<T>> => {
    const copy = JSON.parse(JSON.stringify(data)) as T
    if (!isHolding) return Promise.resolve({ data: copy })
    return new Promise((resolve) => waiting.push(() => resolve(isLost ? { error: 'Lost' } : { data: copy })))
  }
  const history = ({ aroundMsgId, beforeMsgId, sinceMsgId }: DataOf<'chat-history'>) => {
    loads++
    if (aroundMsgId) return stored.slice(Math.max(0, aroundMsgId - 1 - chunk / 2), aroundMsgId + chunk / 2)
    if (sinceMsgId) return stored.slice(sinceMsgId, sinceMsgId + chunk)
    return stored.slice(0, beforeMsgId ? beforeMsgId - 1 : undefined).slice(-chunk)
  }

  const test = testRoot({
    slices: [_messages],
    answers: {
      'chat-history': (query) => answer(history(query)),
      'get-chat-message': ({ msg_id }) => answer(stored[msg_id - 1]!),
      'send-chat-message': {},
      'my-chat-groups': { data: [] },
    },
    members: {
      userObj: { user_uid: me },
      userAttr: {},
      casesStore: [],
      knownUserStore: [],
      bulkCaseInit: () => {},
      knownUser: () => ({}),
    },
  })
  const { root, push } = test

  const store = (body: MessageBody = {}, fields: Partial<ChatMessage> = {}) => {
    const msg_id = stored.length + 1
    const message = {
      group_uid,
      msg_id,
      timestamp: msg_id,
      user_uid: 'tom',
      history: [],
      edit_timestamp: null,
    }
    stored.push({ ...message, pending: false, body: { message: `${msg_id}`, ...body }, ...fields })
    return stored.at(-1)!
  }
  while (stored.length < held) store()
  root.pushChatGroup({ group_uid, date_created: 1, members: [], last_msg_id: held })

  return {
    ...test,
    stored,
    store,
    /** How often a part of the history was asked for. */
    loads: () => loads,
    /** Stores a new message and pushes it. */
    say: (body?: MessageBody, fields?: Partial<ChatMessage>) => push('new-chat-message', store(body, fields)),
    edit(msg_id: number, message: string, isSeen = true) {
      const edited = stored[msg_id - 1]!
      Object.assign(edited, { body: { message }, edit_timestamp: (edited.edit_timestamp ?? 0) + 1 })
      if (isSeen) push('updated-chat-message', edited)
    },
    settle: () => vi.advanceTimersByTimeAsync(0),
    hold: () => (isHolding = true),
    /** Releases the held answers, in the given order. */
    async release(order: (answers: (() => void)[]) => (() => void)[] = (answers) => answers) {
      isHolding = false
      for (const give of order(waiting.splice(0))) {
        give()
        await vi.advanceTimersByTimeAsync(0)
      }
    },
    async reconnect() {
      isLost = true
      for (const give of waiting.splice(0)) give()
      await vi.advanceTimersByTimeAsync(0)
      isLost = false
      root.trigger('connected')
    },
    texts: () => (root.chatThreadMessageStore[group_uid] ?? []).map(({ body }) => body.message).join(' '),
  }
}

describe('sending', () => {
  it.each([
    ['answer', 'push'],
    ['push', 'answer'],
  ])('leaves one message when the %s comes before the %s', async (first) => {
    const { root, answers, say, texts } = conversation({ held: 0 })
    let give = (_: Envelope) => {}
    answers['send-chat-message'] = () => new Promise((resolve) => (give = resolve))
    const sending = root.sendChat(group_uid, 'Bed 4 <5C>')
    const [shown] = root.chatThreadMessageStore[group_uid]!
    expect(shown).toMatchObject({ pending: true, user_uid: me, body: { message: 'Bed 4 &lt;5C&gt;' } })

    const key = shown!.key
    const store = () => say({ message: 'Bed 4 &lt;5C&gt;' }, { user_uid: me, key })
    if (first === 'push') store()
    give({})
    await sending
    expect(root.chatThreadMessageStore[group_uid]).toMatchObject([{ pending: false }])
    if (first === 'answer') store()
    expect(root.chatThreadMessageStore[group_uid]).toMatchObject([{ msg_id: 1, pending: false }])
    expect(texts()).toBe('Bed 4 &lt;5C&gt;')
  })

  it('keeps messages apart that were sent in the same millisecond, by one user or by two', async () => {
    const { root, say, texts } = conversation({ held: 0 })
    await Promise.all([root.sendChat(group_uid, 'one'), root.sendChat(group_uid, 'two')])
    const [one, two] = root.chatThreadMessageStore[group_uid]!.map((message) => message.key)
    say({ message: 'from Tom' }, { key: two })
    expect(texts()).toBe('from Tom one two')
    say({ message: 'two' }, { key: two, user_uid: me })
    say({ message: 'one' }, { key: one, user_uid: me })
    expect(texts()).toBe('from Tom two one')
  })

  it('keeps a failed message when the list loads again, and resends it with its options', async () => {
    const { root, answers, sentData, settle, texts } = conversation()
    const { isEnabled, isActive } = useActiveEnabledActions()
    root.groupMessages(group_uid)
    await settle()
    answers['send-chat-message'] = { error: 'No room' }
    const closing = { team_uid: 'icu', type: 'CASE_CLOSING_NOTE', meta: { reply: 9 } }
    expect(await root.sendChat(group_uid, '%FORCE_FAIL%', closing)).toEqual({ error: 'No room' })

    root.groupMessages(group_uid, 2)
    await settle()
    expect(texts()).toBe('1 2 3 4 %FORCE_FAIL%')
    root.groupMessages(group_uid)
    await settle()
    expect(texts()).toBe('7 8 9 10 %FORCE_FAIL%')

    const failed = root.chatThreadMessageStore[group_uid]!.at(-1)!
    const action = `resend:${group_uid}:${failed.msg_id}`
    expect([isEnabled(action), isActive(action)]).toEqual([true, false])
    answers['send-chat-message'] = {}
    const again = { resendMsgId: failed.msg_id, meta: { reply: 1 } }
    const results = [root.sendChat(group_uid, '%FORCE_FAIL%', again), root.sendChat(group_uid, '', again)]
    expect(await Promise.all(results)).toEqual([{}, undefined])
    const [first, second] = sentData('send-chat-message')
    expect(second).toEqual({ ...first, message: '%FIXED%' })
    expect(second).toMatchObject(closing)
    expect([failed.pending, isEnabled(action), isActive(action)]).toEqual([false, false, false])
  })

  it('takes the id of the message from the answer', async () => {
    const { root, answers, store } = conversation({ held: 0 })
    answers['send-chat-message'] = ({ key, message }) => ({
      msgObj: store({ message }, { key, user_uid: me }),
    })
    await root.sendChat(group_uid, '50 mg')
    expect(root.chatThreadMessageStore[group_uid]).toMatchObject([{ msg_id: 1, pending: false }])
  })

  it.each([
    ['arrived, but was not answered', true],
    ['did not arrive', false],
  ])('asks the server after the session has ended whether a message %s', async (_, hasArrived) => {
    const before = conversation()
    before.answers['send-chat-message'] = () => new Promise(() => {})
    void before.root.sendChat(group_uid, 'Stop heparin')
    const { key } = before.sentData('send-chat-message')[0]!
    before.app.unmount()
    useActiveEnabledActions().clear()

    const { root, say, store, settle, texts } = conversation()
    if (hasArrived) store({ message: 'Stop heparin' }, { key, user_uid: me })
    for (let later = 0; later < 9; later++) say()
    root.trigger('connected')
    await settle()
    expect(hasFailedMessage(group_uid)).toBe(!hasArrived)
    expect(texts().includes('Stop heparin')).toBe(!hasArrived)
  })

  it.each([true, false])('discards only what the server does not have (arrived: %s)', async (hasArrived) => {
    const { root, answers, store, texts } = conversation({ held: 0 })
    answers['send-chat-message'] = ({ key, message }) => {
      if (hasArrived) store({ message }, { key, user_uid: me })
      return lostReply()
    }
    await root.sendChat(group_uid, '50 mg')
    const { msg_id } = root.chatThreadMessageStore[group_uid]![0]!
    const history = answers['chat-history']
    answers['chat-history'] = lostReply()
    expect(await groupThreads(root).discard(group_uid, msg_id)).toHaveProperty('error')
    expect(texts()).toBe('50 mg')

    answers['chat-history'] = history
    const { msgObj } = await groupThreads(root).discard(group_uid, msg_id)
    expect([!!msgObj, texts()]).toEqual([hasArrived, ''])
  })

  it('removes a failed message that another tab has discarded', async () => {
    useActiveEnabledActions().clear()
    const { root, answers, sentData, texts } = conversation({ held: 0 })
    answers['send-chat-message'] = { error: 'Refused' }
    await root.sendChat(group_uid, 'Give 50 mg')
    const { key } = sentData('send-chat-message')[0]!
    const entry = Object.keys(localStorage).find((name) => name.includes(String(key)))!
    localStorage.removeItem(entry)
    window.dispatchEvent(new StorageEvent('storage', { key: entry, newValue: null }))
    expect([texts(), hasFailedMessage(group_uid)]).toEqual(['', false])
  })

  it('succeeds when the message arrived and only the answer was lost', async () => {
    const { root, answers, say, texts } = conversation({ held: 0 })
    answers['send-chat-message'] = ({ key, message }) => {
      say({ message }, { key, user_uid: me })
      return { error: 'The connection was lost' }
    }
    expect(await root.sendChat(group_uid, 'Stop heparin')).toMatchObject({ msgObj: { msg_id: 1 } })
    expect(texts()).toBe('Stop heparin')
  })
})

it('shares files once when the answer was lost', async () => {
  const { root, answers, stored, store, say } = conversation()
  const media = { files: [{ file_uid: 'ecg' }], note: 'K 6.8' }
  answers['send-chat-media'] = () => {
    store({ message: media.note, attachedMedia: media.files }, { user_uid: me })
    return lostReply()
  }
  await root.sendChatMedia(group_uid, media)
  for (let later = 0; later < 9; later++) say()
  expect(await root.sendChatMedia(group_uid, media)).toEqual({})
  expect(stored.filter(({ body }) => body.attachedMedia)).toHaveLength(1)
})

it('reports an edit as saved when its push arrived and only the answer was lost', async () => {
  const { root, answers, stored, push, settle } = conversation()
  root.groupMessages(group_uid)
  await settle()
  const correct = () => root.editChatMessage(group_uid, 10, { message: 'K <5' })
  answers['edit-chat-message'] = lostReply()
  expect(await correct()).toHaveProperty('error')
  answers['edit-chat-message'] = ({ body }) => {
    push('updated-chat-message', { ...stored[9]!, body })
    return lostReply()
  }
  expect(await correct()).toEqual({})
})

describe('the list of messages', () => {
  it('holds new messages back while others are missing before them', async () => {
    const { root, say, settle, texts } = conversation()
    groupThreads(root).show(group_uid)
    root.groupMessages(group_uid, 3)
    await settle()
    say()
    expect(texts()).toBe('1 2 3 4 5')
    expect(root.knownChatThreadGroup(group_uid).last_msg_id).toBe(11)

    await groupThreads(root).more(group_uid, 'after')
    await groupThreads(root).more(group_uid, 'after')
    expect(texts()).toBe('1 2 3 4 5 6 7 8 9 10 11')
    say()
    await settle()
    say()
    expect(texts()).toMatch(/10 11 12 13$/)
  })

  it('fills a gap that one load covers, and starts again after a larger one', async () => {
    const { root, reconnect, say, settle, store, texts } = conversation()
    root.groupMessages(group_uid)
    await settle()
    for (let missed = 0; missed < 2; missed++) store()
    await reconnect()
    root.groupMessages(group_uid)
    say()
    await settle()
    expect(texts()).toBe('7 8 9 10 11 12 13')

    for (let missed = 0; missed < 5; missed++) store()
    await reconnect()
    root.groupMessages(group_uid)
    say()
    expect(texts()).toBe('7 8 9 10 11 12 13')
    await settle()
    expect(texts()).toBe('15 16 17 18 19')
  })

  it('has no gap before an own message when the connection is lost right after it', async () => {
    const { root, answers, reconnect, settle, store, texts } = conversation()
    root.groupMessages(group_uid)
    await settle()
    store()
    answers['send-chat-message'] = ({ key, message }) => ({
      msgObj: store({ message }, { key, user_uid: me }),
    })
    await root.sendChat(group_uid, 'mine')
    expect(texts()).toBe('7 8 9 10 mine')
    for (let missed = 0; missed < 3; missed++) store()
    await reconnect()
    root.groupMessages(group_uid)
    await settle()
    expect(texts()).toBe('mine 13 14 15')
  })

  it('drops the oldest messages as new ones arrive, unless it is on the screen', async () => {
    const { root, say, settle } = conversation({ chunk: 60, held: 200 })
    const ids = () => root.chatThreadMessageStore[group_uid]!.map(({ msg_id }) => msg_id)
    const run = (from: number, to: number) => [...Array(to - from + 1).keys()].map((at) => from + at)
    const hear = (count: number) => [...Array(count)].forEach(() => say())
    root.groupMessages(group_uid)
    await settle()
    const leave = groupThreads(root).show(group_uid)
    hear(400)
    expect(ids()).toEqual(run(141, 600))
    leave()
    hear(100)
    expect(ids()).toEqual(run(ids()[0]!, 700))
    expect(ids().length).toBeLessThan(100)

    const [first] = ids()
    await groupThreads(root).more(group_uid, 'before')
    expect(ids()).toEqual(run(first! - 60, 700))
  })

  it.each(['before', 'during', 'after'])('shows a correction that comes %s the load', async (moment) => {
    const { root, edit, hold, release, settle, texts } = conversation()
    if (moment === 'before') edit(9, '0.5 mg')
    hold()
    root.groupMessages(group_uid)
    if (moment === 'during') edit(9, '0.5 mg')
    await release()
    if (moment === 'after') edit(9, '0.5 mg')
    await settle()
    expect(texts()).toBe('7 8 0.5 mg 10')
  })

  it('starts again when the user is added back to the conversation', async () => {
    const { root, say, store, settle, texts } = conversation()
    const setRemoved = (removed: boolean) =>
      root.pushChatGroup({ group_uid, members: [{ user_uid: me, removed }] })
    root.groupMessages(group_uid)
    await settle()
    setRemoved(true)
    for (let missed = 0; missed < 6; missed++) store()
    say()
    setRemoved(false)
    root.groupMessages(group_uid)
    await settle()
    expect(texts()).toBe('14 15 16 17')
  })

  it('updates messages that were edited while offline, quoted ones too', async () => {
    const { root, edit, reconnect, settle, texts } = conversation()
    root.groupMessages(group_uid)
    root.knownChatMessage(group_uid, 2)
    await vi.advanceTimersByTimeAsync(50)
    edit(9, '0.5 mg', false)
    edit(2, '2 mg', false)
    await reconnect()
    root.groupMessages(group_uid)
    await settle()
    expect(texts()).toBe('7 8 0.5 mg 10')
    expect(root.knownChatMessage(group_uid, 2)?.body.message).toBe('2 mg')
  })

  it('updates edited messages with the next load if the server was busy', async () => {
    const { root, answers, edit, reconnect, settle, texts } = conversation()
    const load = () => {
      root.groupMessages(group_uid)
      return settle()
    }
    await load()
    await groupThreads(root).more(group_uid, 'before')
    edit(4, '0.5 mg', false)
    await reconnect()
    const history = answers['chat-history'] as (query: DataOf<'chat-history'>) => Promise<Envelope<never>>
    answers['chat-history'] = (query) => (query.beforeMsgId ? { error: 'Busy' } : history(query))
    await load()
    expect(texts()).toBe('3 4 5 6 7 8 9 10')
    answers['chat-history'] = history
    await load()
    expect(texts()).toBe('3 0.5 mg 5 6 7 8 9 10')
  })

  it('asks again after five seconds when a load brought nothing', async () => {
    const { root, answers, texts } = conversation()
    const history = answers['chat-history']
    answers['chat-history'] = { error: 'Busy' }
    root.groupMessages(group_uid)
    await vi.advanceTimersByTimeAsync(4999)
    answers['chat-history'] = history
    expect(root.groupMessagesSynced[group_uid]).toBe(false)
    await vi.advanceTimersByTimeAsync(1)
    expect(texts()).toBe('7 8 9 10')
    expect(root.groupMessagesSynced[group_uid]).toBe(true)
  })

  it('is loaded once, even if it was loaded before the record of its conversation', async () => {
    const { root, answers, say, hold, release, texts, settle, loads } = conversation()
    const open = () => (groupThreads(root).show(group_uid), root.groupMessages(group_uid))
    hold()
    root.loadGroupMessagesAhead(group_uid)
    say()
    await release()
    open()
    say()
    await settle()
    expect(texts()).toBe('7 8 9 10 11 12')
    expect(loads()).toBe(1)

    // Opening it again loads what is new, also after a refused load ahead.
    open()
    expect(loads()).toBe(2)
    const history = answers['chat-history']
    answers['chat-history'] = { error: 'Busy' }
    root.loadGroupMessagesAhead(group_uid)
    await settle()
    answers['chat-history'] = history
    open()
    expect(loads()).toBe(3)
  })

  it('can be loaded again after the first load failed', async () => {
    const { root, answers, texts } = conversation()
    const history = answers['chat-history']
    answers['chat-history'] = { error: 'Busy' }
    root.groupMessages(group_uid)
    await vi.advanceTimersByTimeAsync(5000)
    expect(root.groupMessagesSynced[group_uid]).toBe(false)
    expect(await groupThreads(root).more(group_uid, 'after')).toBe(false)
    answers['chat-history'] = history
    expect(await groupThreads(root).more(group_uid, 'after')).toBe(true)
    expect(texts()).toBe('7 8 9 10')
  })

  it('has no gaps and keeps unsent messages after any sequence of events', async () => {
    for (let seed = 1; seed <= 100; seed++) {
      localStorage.clear()
      let state = seed
      const random = (below: number) => {
        state = (state * 48271) % 2147483647
        return state % below
      }
      const thread = conversation({ chunk: 6, held: 1 + random(30) })
      const { root, stored } = thread
      const unsent: string[] = []
      const steps: string[] = []
      const actions: Record<string, () => unknown> = {
        say: () => thread.say(),
        'say at once': () => [1, 2, 3].forEach(() => thread.say()),
        'say in disorder': () =>
          [thread.store(), thread.store()]
            .reverse()
            .forEach((message) => thread.push('new-chat-message', message)),
        edit: () => thread.edit(1 + random(stored.length), `corrected ${random(1000)}`),
        load: () => root.groupMessages(group_uid),
        jump: () => root.groupMessages(group_uid, 1 + random(stored.length)),
        before: () => void groupThreads(root).more(group_uid, 'before'),
        after: () => void groupThreads(root).more(group_uid, 'after'),
        hold: thread.hold,
        release: () => thread.release(),
        'release in disorder': () => thread.release((answers) => answers.sort(() => random(3) - 1)),
        'lose the connection': async () => {
          for (let missed = random(9); missed > 0; missed--) thread.store()
          thread.edit(1 + random(stored.length), 'missed', false)
          await thread.reconnect()
          root.groupMessages(group_uid)
        },
        'send in vain': () => {
          unsent.push(`unsent ${steps.length}`)
          thread.answers['send-chat-message'] = { error: 'Refused' }
          return root.sendChat(group_uid, unsent.at(-1)!)
        },
        'send, but the answer is lost': () => {
          thread.answers['send-chat-message'] = ({ message, key }) => {
            thread.say({ message }, { key, user_uid: me })
            return { error: 'Lost' }
          }
          return root.sendChat(group_uid, `sent ${steps.length}`)
        },
        'send, and lose the connection': async () => {
          thread.answers['send-chat-message'] = ({ message, key }) => {
            thread.store({ message }, { key, user_uid: me })
            return random(2) ? {} : { error: 'Lost' }
          }
          await root.sendChat(group_uid, `sent ${steps.length}`)
          await thread.reconnect()
          root.groupMessages(group_uid)
        },
      }
      const story = () => `seed ${seed}: ${steps.join(', ')}`
      const check = () => {
        const messages = root.chatThreadMessageStore[group_uid] ?? []
        const held = messages.filter(({ msg_id, key }) => msg_id !== key)
        const waiting = messages.slice(held.length).map(({ body }) => body.message!)
        const ids = held.map(({ msg_id }) => msg_id)
        expect(ids, story()).toEqual(ids.map((_, index) => ids[0]! + index))
        expect(waiting.filter((text) => text.startsWith('unsent'))).toEqual(unsent)
        expect(held.filter(({ body }) => waiting.includes(body.message!))).toEqual([])
        return held.map(({ body }) => body.message)
      }
      for (let step = 0; step < 30; step++) {
        const name = Object.keys(actions)[random(Object.keys(actions).length)]!
        steps.push(name)
        await actions[name]!()
        if (random(2)) await thread.settle()
        check()
      }

      await thread.release()
      root.groupMessages(group_uid)
      await thread.settle()
      thread.say()
      const texts = check()
      const newest = stored.slice(-texts.length).map(({ body }) => body.message)
      expect(texts, story()).toEqual(newest)
      thread.app.unmount()
      vi.clearAllTimers()
    }
  })
})
