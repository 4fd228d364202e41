import { nextTick, ref } from 'vue'
import { expect, test, vi } from 'vitest'
import type { Envelope } from '@/core/protocol/envelope'
import { mount } from '../../test-mount'
import { useLiveSettings } from './live-settings'

interface Settings {
  email: boolean
  silent: boolean
  messages: { notify: string; silent: boolean }
}
const start = (): Settings => ({ email: true, silent: false, messages: { notify: 'YES', silent: false } })

/** Mounts a page with settings. The server saves all settings together. */
function open() {
  const record = ref(start())
  const answers: ((reply: Envelope) => void)[] = []
  const sent: Settings[] = []
  const send = (settings: Settings) => {
    sent.push(settings)
    return new Promise<Envelope>((resolve) => answers.push(resolve))
  }
  /** Answers the oldest open request. */
  const answer = async (reply: Envelope = {}) => {
    if (!reply.error) record.value = structuredClone(sent.at(-answers.length)!)
    answers.shift()!(reply)
    for (let tick = 0; tick < 5; tick++) await nextTick()
  }
  let live!: ReturnType<typeof useLiveSettings<Settings>>
  const Page = {
    setup() {
      live = useLiveSettings(() => record.value, send)
      return () => null
    },
  }
  const toast = vi.fn()
  const succeeded = ({ error }: Envelope) => {
    if (error) toast(error)
    return !error
  }
  mount(Page, {}, { succeeded })
  return { ...live, record, sent, answer, toast }
}

test('changes from the server are shown and not sent back', async () => {
  const { record, settings, sent } = open()
  record.value = { ...start(), email: false }
  await nextTick()
  expect([settings.value?.email, sent]).toEqual([false, []])
})

test('the last of two quick changes stays, whatever the server pushes', async () => {
  const { settings, set, sent, answer } = open()
  void set('messages.silent', true)
  void set('messages.silent', false)
  await answer()
  expect(settings.value?.messages.silent).toBe(false)
  await answer()
  expect([settings.value, sent.length]).toEqual([start(), 2])
})

test('a rejected change is undone, and the user sees the error', async () => {
  const { settings, set, answer, toast } = open()
  const refused = set('silent', true)
  expect(settings.value?.silent).toBe(true)
  await answer({ error: 'No' })
  expect([await refused, toast.mock.calls, settings.value]).toEqual([false, [['No']], start()])
})
