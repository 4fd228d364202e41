import { h, nextTick, reactive, ref } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ThreadMessage } from '@/core/records/messages'
import type { SendReply } from '@/core/store/thread-engine'
import { isThreadShown } from '@/shared/frame/notifications/shown-threads'
import { atHome, mount } from '@/shared/test-mount'
import type { Thread } from './thread'
import ThreadPanel from './ThreadPanel.vue'

beforeEach(() => {
  vi.useFakeTimers()
  // Reports the first size, too, as browsers do.
  vi.stubGlobal(
    'ResizeObserver',
    class {
      constructor(private readonly report: (entries: object[]) => void) {}
      observe = (target: Element) =>
        void setTimeout(() => this.report([{ target, contentRect: target.getBoundingClientRect() }]))
      disconnect() {}
    },
  )
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/**
 * Mounts a thread without messages in a screen that can close. `answers` has a function for each awaited
 * reply.
 */
async function open(more: object = {}, ofThread: Partial<Thread> = {}) {
  const answers: ((reply: SendReply) => void)[] = []
  const markRead = vi.fn()
  const thread = {
    uid: 'ward',
    name: 'Ward 7B',
    messages: [],
    isSynced: true,
    readers: [],
    record: { last_message_timestamp: 2, _myLastRead: 1 },
    texts: {},
    load: () => {},
    show: () => () => {},
    known: () => undefined,
    markRead,
    send: () => new Promise((resolve) => answers.push(resolve)),
    ...ofThread,
  } as unknown as Thread
  const panel = ref<{
    send(text: string): Promise<boolean>
    sendNote(text: string, options: { type: string }): Promise<boolean>
  }>()
  const screen = (props: { isOpen: boolean }) =>
    props.isOpen && h(ThreadPanel, { ...props, thread, ref: panel })
  const $toaster = { error: vi.fn() }
  const succeeded = ({ error }: SendReply) => !error
  const members = { userObj: {}, wsConnected: true, browserFocus: true, openModals: [], $toaster, succeeded }
  const { props } = mount(screen, { isOpen: true, ...more }, members, undefined, [atHome])
  await vi.advanceTimersByTimeAsync(500)
  return { panel, props, answers, markRead, $toaster }
}

test('a stored message is reported to the screen, a lost one to the user, even after they left', async () => {
  const onSent = vi.fn()
  const { panel, props, answers, $toaster } = await open({ onSent })
  const sending = ['@Ben please look', 'Stop heparin'].map((text) => panel.value!.send(text))
  props.isOpen = false
  await nextTick()
  const msgObj = { msg_id: 7 } as ThreadMessage
  answers[0]!({ msgObj })
  answers[1]!({ error: 'Lost' })
  expect(await Promise.all(sending)).toEqual([true, false])
  expect(onSent.mock.calls).toEqual([[msgObj, '@Ben please look']])
  expect($toaster.error).toHaveBeenCalledWith(
    '<b>Ward 7B</b> Message failed to send, please try again',
    expect.anything(),
  )
})

test('the notice of a lost message closes when the server has the message after all', async () => {
  const messages = reactive([{ msg_id: 9, pending: true, body: {} }]) as ThreadMessage[]
  const { panel, answers, $toaster } = await open({}, { messages })
  const goAway = vi.fn()
  $toaster.error.mockReturnValue({ goAway })
  const sending = panel.value!.send('Stop heparin')
  answers[0]!({ error: 'Lost' })
  await sending
  expect(goAway).not.toHaveBeenCalled()
  messages.length = 0
  await nextTick()
  expect(goAway).toHaveBeenCalled()
})

test.each([
  ['as it was', 'NIV started <2 h>', { resendMsgId: 9 }, 0],
  ['in other words', 'NIV stopped', { type: 'CASE_CLOSING_NOTE' }, 1],
])(
  'a failed note is sent again %s, and is never in the thread twice',
  async (_, text, options, discarded) => {
    const type = 'CASE_CLOSING_NOTE'
    const failed = { msg_id: 9, pending: true, body: { type, message: 'NIV started &lt;2 h&gt;' } }
    const send = vi.fn(async () => ({}))
    const discard = vi.fn(async () => ({}))
    const messages = [{ ...failed, msg_id: 8, body: { message: text } }, failed] as ThreadMessage[]
    const { panel } = await open({}, { messages, send, discard, known: () => messages[1] })
    expect(await panel.value!.sendNote(text, { type })).toBe(true)
    expect(send.mock.calls).toEqual([[text, expect.objectContaining(options)]])
    expect(discard).toHaveBeenCalledTimes(discarded)
  },
)

test('a note that arrived although its answer was lost is corrected, not sent again', async () => {
  const type = 'CASE_CLOSING_NOTE'
  const messages = [{ msg_id: 9, pending: true, body: { type, message: 'NIV started' } }] as ThreadMessage[]
  const discard = async () => ({ msgObj: { ...messages[0]!, msg_id: 3 } })
  const edit = vi.fn(async () => ({}))
  const { panel, answers } = await open({}, { messages, discard, edit })
  expect(await panel.value!.sendNote('NIV stopped', { type })).toBe(true)
  expect(edit).toHaveBeenCalledWith(3, { message: 'NIV stopped' })
  expect(answers).toEqual([])
})

test('a thread out of view is not marked as read, and its notifications are shown', async () => {
  const { props, markRead } = await open({ isOutOfView: true })
  expect(markRead).not.toHaveBeenCalled()
  expect(await isThreadShown('ward')).toBe(false)
  Object.assign(props, { isOutOfView: false })
  await vi.advanceTimersByTimeAsync(500)
  expect(markRead).toHaveBeenCalledOnce()
  expect(await isThreadShown('ward')).toBe(true)
})
