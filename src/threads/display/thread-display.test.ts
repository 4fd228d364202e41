import { h, nextTick, shallowRef } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ChatMessage } from '@/core/records/messages'
import { ChatThreadGroups } from '@/core/records/messages'
import { useRoot } from '@/core/root'
import { groupThreads } from '@/core/store/chat-messages'
import { atHome, mount } from '@/shared/test-mount'
import { groupThread } from '../thread'
import type { ThreadTools } from '../tools/message-actions'
import { useThreadTools } from '../tools/thread-tools'
import ThreadDisplay from './ThreadDisplay.vue'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** Mounts a thread of log entries that render nothing, because only the number of messages matters. */
async function open() {
  const groupMessages = vi.fn()
  let tools!: ThreadTools
  const screen = {
    setup() {
      const $el = document.createElement('div')
      const thread = groupThread(useRoot(), 'ward')
      tools = useThreadTools({ thread, scrollBox: shallowRef({ $el } as never) })
      return () => h(ThreadDisplay)
    },
  }
  const members = {
    userObj: { user_uid: 'amelia' },
    chatThreadMessageStore: { ward: [] },
    groupMessagesSynced: {},
    chatThreadGroupsStore: [],
    hideChatLogs: true,
    isMobile: false,
    wsConnected: true,
    groupMessages,
  }
  const { root, element } = mount(screen, {}, members, undefined, [atHome])
  const list = root.chatThreadMessageStore.ward!
  const receive = (count: number) => {
    for (const end = list.length + count; list.length < end;)
      list.push({ msg_id: list.length + 1, timestamp: 1, body: { type: 'TEAM_LOG' } } as ChatMessage)
  }
  receive(1)
  await vi.advanceTimersByTimeAsync(500)
  return {
    root,
    tools,
    receive,
    groupMessages,
    isBusy: () => element.querySelector('[role=log]')!.getAttribute('aria-busy'),
  }
}

test('a screen reader announces new messages, but not the history', async () => {
  const { tools, isBusy } = await open()
  expect([tools.ttStore.initLoaded, isBusy()]).toEqual([true, 'true'])
  await vi.advanceTimersByTimeAsync(1000)
  expect(isBusy()).toBe('false')
})

test('a flood of messages is shown in parts, one a frame, until the last message is there', async () => {
  const { tools, receive } = await open()
  const shown: number[] = []
  receive(200)
  for (const more of [80, 0, 0, 0, 0]) {
    vi.advanceTimersToNextFrame()
    await vi.advanceTimersByTimeAsync(1)
    shown.push(tools.ttStore.msgPool.length)
    receive(more)
  }
  expect(shown).toEqual([81, 161, 241, 281, 281])
})

test('a missing message is requested each time the user wants to see it', async () => {
  const { tools, groupMessages } = await open()
  groupMessages.mockClear()
  for (const msg_id of [7, 7]) {
    tools.ttHighlightMsgItem(msg_id)
    await vi.advanceTimersByTimeAsync(100)
  }
  expect(groupMessages.mock.calls).toEqual([
    ['ward', 7],
    ['ward', 7],
  ])
})

test('after a lost connection the thread loads the same place again, even if it is lost again', async () => {
  const { root, groupMessages } = await open()
  const connect = async (isSynced: boolean, last_msg_id: number) => {
    root.groupMessagesSynced.ward = isSynced
    ChatThreadGroups(root.chatThreadGroupsStore).upsert({ group_uid: 'ward', last_msg_id })
    await nextTick()
    groupThreads(root).interrupt('ward')
    root.trigger('connected')
    root.groupMessagesSynced.ward = false
    await nextTick()
    return groupMessages.mock.lastCall?.[1]
  }
  const newest = undefined
  // The server leaves out the newest entry for this user.
  expect([await connect(true, 2), await connect(false, 9)]).toEqual([newest, newest])
  expect([await connect(true, 9), await connect(false, 10)]).toEqual([1, 1])
})
