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

/** A server that takes whole settings and tells every page of them. */
function server() {
  const pages: { push(settings: Settings): void }[] = []
  const open = () => {
    const record = ref(start())
    const answers: ((reply: Envelope) => void)[] = []
    const sent: Settings[] = []
    const send = (settings: Settings) => {
      sent.push(settings)
      return new Promise<Envelope>((resolve) => answers.push(resolve))
    }
    /** Takes the oldest request that has no answer yet. */
    const answer = async (reply: Envelope = {}) => {
      if (!reply.error) for (const page of pages) page.push(structuredClone(sent.at(-answers.length)!))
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
    const { root } = mount(Page, {}, { succeeded })
    pages.push({ push: (settings) => (record.value = settings) })
    return { ...live, root, record, sent, answer, toast }
  }
  return { open }
}

test('only the user saves: what comes from the server is shown and never sent back', async () => {
  const { record, settings, sent } = server().open()
  record.value = { ...start(), email: false }
  await nextTick()
  expect([settings.value?.email, sent]).toEqual([false, []])
})

test('two quick changes of one setting end where the user left it, whatever echoes arrive', async () => {
  const { settings, set, sent, answer } = server().open()
  void set('messages.silent', true)
  void set('messages.silent', false)
  await answer()
  expect(settings.value?.messages.silent).toBe(false)
  await answer()
  expect([settings.value, sent.length]).toEqual([start(), 2])
})

test('a refused change goes back alone, and the user is told', async () => {
  const { settings, set, answer, toast } = server().open()
  const refused = set('silent', true)
  const saved = set('email', false)
  await answer({ error: 'No' })
  await answer()
  expect([await refused, await saved, toast.mock.calls]).toEqual([false, true, [['No']]])
  expect(settings.value).toEqual({ ...start(), email: false })
})

test('whoever signs out while the first change is on its way has all of them saved', async () => {
  const { root, set, sent } = server().open()
  void set('email', false)
  void set('silent', true)
  root.trigger('logout-intent', '')
  expect(sent.at(-1)).toEqual({ ...start(), email: false, silent: true })
})

test('two pages that change different settings at once both get their way, on a slow line, too', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const hospital = server()
  const [one, other] = [hospital.open(), hospital.open()]
  void one.set('email', false)
  void other.set('messages.notify', 'NO')
  vi.advanceTimersByTime(10_000)
  await one.answer()
  await other.answer()
  vi.useRealTimers()
  // The second save did not know of the first.
  await one.answer()
  const both = { ...start(), email: false, messages: { notify: 'NO', silent: false } }
  expect([one.settings.value, other.settings.value, one.record.value]).toEqual([both, both, both])
  expect([one.sent.length, other.sent.length]).toEqual([2, 1])
})

test('a setting that somebody changes back stays as it is', async () => {
  const hospital = server()
  const [one, other] = [hospital.open(), hospital.open()]
  void one.set('email', false)
  await one.answer()
  void other.set('email', true)
  await other.answer()
  expect([one.settings.value, one.sent.length]).toEqual([start(), 1])
})
