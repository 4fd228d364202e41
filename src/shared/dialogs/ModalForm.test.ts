import { h, nextTick, reactive, ref } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Envelope } from '@/core/protocol/envelope'
import { modals } from '../store/modals'
import { atHome, mount } from '../test-mount'
import { Prompt } from './prompt'
import ModalForm from './ModalForm.vue'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** Mounts a dialog and sends its form; the test gives the answer. */
async function sendForm() {
  const isOpen = ref(true)
  const told: unknown[] = []
  let answer!: (reply: Envelope) => void
  const dialog = () =>
    isOpen.value &&
    h(ModalForm, {
      send: () => new Promise<Envelope>((resolve) => (answer = resolve)),
      onSent: () => told.push('sent'),
      onClose: () => (isOpen.value = false),
    })
  const members = {
    $route: { path: '/' },
    succeeded: (reply: Envelope) => !reply.error,
    $toaster: { response: ({ message }: Envelope) => told.push(message) },
  }
  mount({ render: dialog }, {}, members, undefined, [atHome, modals])
  await nextTick()
  document.querySelector('form')!.dispatchEvent(new Event('submit', { cancelable: true }))
  return { isOpen, told, answer }
}

test.each<[string, Envelope, boolean, unknown[], boolean]>([
  ['a success closes it', { message: 'Thanks' }, true, ['Thanks', 'sent'], false],
  ['a refusal leaves it open', { error: 'No' }, true, [], true],
  [
    'after the user has closed it, only the message is shown',
    { message: 'Thanks' },
    false,
    ['Thanks'],
    false,
  ],
])('%s', async (_, reply, stays, expected, staysOpen) => {
  const { isOpen, told, answer } = await sendForm()
  isOpen.value = stays
  await nextTick()
  answer(reply)
  await vi.advanceTimersByTimeAsync(0)
  expect([told, isOpen.value]).toEqual([expected, staysOpen])
})

test.each<[string, object, string, string | undefined, string[]]>([
  ['nothing was typed', { isDirty: false }, 'beside', undefined, ['close']],
  ['it is saved', {}, 'beside', 'yes', ['send', 'close']],
  ['it is given up', {}, 'beside', 'no', ['cancel', 'close']],
  ['"Cancel" is an answer', {}, 'cancel', undefined, ['cancel', 'close']],
  ['a draft keeps it', { draft: { forget: () => {} } }, 'beside', undefined, ['close']],
])('closing a dialog with something in it: %s', async (_, given, press, answer, expected) => {
  const told: string[] = []
  const isOpen = ref(true)
  const dialog = () =>
    isOpen.value &&
    h(
      ModalForm,
      {
        ...given,
        send: async () => !!told.push('send'),
        onCancel: () => told.push('cancel'),
        onClose: () => {
          if (isOpen.value) told.push('close')
          isOpen.value = false
        },
      },
      { default: () => h('input', { 'data-autofocus': '' }), submit: () => 'Save' },
    )
  const members = { isDesktop: true, $prompt: Prompt }
  mount({ render: dialog }, {}, members, undefined, [atHome, modals])
  await vi.advanceTimersByTimeAsync(0)
  const field = document.querySelector('input')!
  expect(document.activeElement).toBe(field)
  field.dispatchEvent(new Event('input', { bubbles: true }))
  const shown = press === 'beside' ? 'dialog' : '[data-qe-new="action:cancel"]'
  document.querySelector<HTMLElement>(shown)!.click()
  if (answer) {
    expect(told).toEqual([])
    document.querySelector<HTMLElement>(`[data-action="${answer}"]`)!.click()
  }
  await vi.advanceTimersByTimeAsync(0)
  expect(told).toEqual(expected)
})

test('a change of page waits until each open dialog has asked and is saved', async () => {
  const open = reactive(new Set(['below', 'above']))
  const saved: string[] = []
  const save = async (name: string) => {
    await new Promise((resolve) => setTimeout(resolve, 3000))
    saved.push(name)
  }
  const dialog = (name: string) =>
    open.has(name) &&
    h(ModalForm, {
      isDirty: !saved.includes(name),
      onSubmit: () => save(name).then(() => open.delete(name)),
      onClose: () => open.delete(name),
    })
  const { root } = mount(
    { render: () => [dialog('below'), dialog('above')] },
    {},
    { $prompt: Prompt, userObj: { token: 'abc' } },
    undefined,
    [atHome, modals],
  )
  await nextTick()
  const left = root.$router.push('/elsewhere')
  for (const count of [1, 2]) {
    await vi.advanceTimersByTimeAsync(0)
    document.querySelector<HTMLElement>('[data-action="yes"]')!.click()
    await vi.advanceTimersByTimeAsync(3000)
    expect(saved).toHaveLength(count)
  }
  await left
  expect([root.$router.currentRoute.value.path, saved]).toEqual(['/elsewhere', ['below', 'above']])
})
