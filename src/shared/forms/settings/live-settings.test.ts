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

/** A page with settings, and a server that takes them as a whole. */
function open() {
  const record = ref(start())
  const answers: ((reply: Envelope) => void)[] = []
  const sent: Settings[] = []
  const send = (settings: Settings) => {
    sent.push(settings)
    return new Promise<Envelope>((resolve) => answers.push(resolve))
  }
  /** Takes the oldest request that has no answer yet. */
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

test('only the user saves: what comes from the server is shown and never sent back', async () => {
  const { record, settings, sent } = open()
  record.value = { ...start(), email: false }
  await nextTick()
  expect([settings.value?.email, sent]).toEqual([false, []])
})

test('two quick changes of one setting end where the user left it, whatever echoes arrive', async () => {
  const { settings, set, sent, answer } = open()
  void set('messages.silent', true)
  void set('messages.silent', false)
  await answer()
  expect(settings.value?.messages.silent).toBe(false)
  await answer()
  expect([settings.value, sent.length]).toEqual([start(), 2])
})

test('a refused change goes back, and the user is told', async () => {
  const { settings, set, answer, toast } = open()
  const refused = set('silent', true)
  expect(settings.value?.silent).toBe(true)
  await answer({ error: 'No' })
  expect([await refused, toast.mock.calls, settings.value]).toEqual([false, [['No']], start()])
})
