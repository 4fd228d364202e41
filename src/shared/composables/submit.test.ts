import { h } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Envelope } from '@/core/protocol/envelope'
import SubmitButton from '../components/SubmitButton.vue'
import { loader } from '../store/loader'
import { mount } from '../test-mount'
import { useSubmit } from './submit'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test.each<[string, () => Promise<Envelope>, string]>([
  ['a success', async () => ({}), 'Done!'],
  ['a refusal', async () => ({ error: 'No' }), 'Failed!'],
  ['a lost connection', () => Promise.reject(new TypeError('offline')), 'Failed!'],
])('%s: nothing is sent twice and the button tells the truth', async (_, answer, outcome) => {
  const send = vi.fn(async () => {
    await new Promise((resolve) => setTimeout(resolve, 12_000))
    return answer()
  })
  let form!: ReturnType<typeof useSubmit>
  const Form = {
    setup() {
      form = useSubmit('profile-edit')
      return () => h(SubmitButton, { sending: form.sending.value, failed: form.failed.value }, () => 'Save')
    },
  }
  const services = {
    beforeCreate(this: object) {
      Object.assign(this, { $toaster: { response: vi.fn() } })
    },
    methods: { succeeded: (reply: Envelope) => !reply.error },
  }
  const { element, root } = mount(Form, {}, {}, undefined, [services, loader])

  void form.submit(send)
  await vi.advanceTimersByTimeAsync(10_000)
  root.loading(false)
  void form.submit(send)
  await vi.advanceTimersByTimeAsync(0)
  expect(element.textContent).toBe('Sending…')
  await vi.advanceTimersByTimeAsync(2000)
  expect([element.textContent, send.mock.calls.length]).toEqual([outcome, 1])
  await vi.advanceTimersByTimeAsync(1000)
  expect(element.textContent).toBe('Save')
})
