/*
 * Mounts the composer in a small host app and checks what becomes of its text: sent, kept as a
 * draft, or cleared because another tab has dealt with it. `open` gives a test the field, a
 * `submit` spy, the host as an event bus, and helpers that type, click and unmount. Drafts outlive
 * a mounted composer in `localStorage`, under the user in `persist.user`, so a test can open a
 * second composer and see what the previous one left.
 */
import { createApp, h, nextTick } from 'vue'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { EventBus } from '@/core/event-bus'
import { whenTrigger } from '@/core/event-bus'
import { persist } from '@/core/persist'
import ChatInput from './ChatInput.vue'

beforeEach(() => {
  persist.user = 'amelia'
  localStorage.clear()
})
// `open` takes the first field in the document, so a composer left over here would be found by the
// next test.
afterEach(() => document.body.replaceChildren())

/** Mounts a composer; `write` simulates typing. */
async function open(props: object = {}) {
  const submit = vi.fn()
  const app = createApp({
    mixins: [whenTrigger],
    data: () => ({ wsConnected: true, config: { buildInfo: { appType: 'web' } } }),
    render: () => h(ChatInput, { storeKey: 'ward-7b', onSubmit: submit, ...props }),
  })
  const root = app.mount(document.body.appendChild(document.createElement('div'))) as unknown as EventBus
  await nextTick()
  const field = document.querySelector<HTMLElement>('.chat-input__field')!
  return {
    submit,
    field,
    root,
    close: () => app.unmount(),
    write(text: string) {
      field.textContent = text
      // Setting `textContent` fires no event, so the input event is sent by hand.
      field.dispatchEvent(new Event('input'))
    },
    async send() {
      document.querySelector<HTMLElement>('[data-qe-new="action:send"]')!.click()
      await nextTick()
    },
  }
}

it('keeps an unsent text as a draft, and drops it once it is sent', async () => {
  const first = await open()
  first.write('Potassium 5.9 & rising')
  first.close()

  const second = await open()
  expect(second.field.textContent).toBe('Potassium 5.9 & rising')
  await second.send()
  expect(second.submit).toHaveBeenCalledWith('Potassium 5.9 & rising')
  expect(second.field.textContent).toBe('')
  second.close()

  expect((await open()).field.textContent).toBe('')
})

it('keeps the draft when the session ends while the user is writing', async () => {
  const { write, root, close } = await open()
  write('Give 5 mg')
  root.trigger('session-ends')
  // The user is gone before the composer unmounts, so a save at that point can only use the store
  // that was taken at setup.
  persist.user = null
  close()
  persist.user = 'amelia'
  expect((await open()).field.textContent).toBe('Give 5 mg')
})

it.each([
  ['a draft that another tab has finished and sent is deleted', 'Give 5 mg', 'Give 5', ''],
  ['a draft that the user has continued here stays', 'Give 5 mg', 'Give 5 mg at 8', 'Give 5 mg at 8'],
  ['a draft stays when another tab sends something else', 'ok', 'Give 5', 'Give 5'],
])('%s', async (_, sent, here, left) => {
  const draft = 'msg:ward-7b'
  const store = persist.user.obfuscation
  store.setItem(draft, JSON.stringify('Give 5'))
  const { field, write } = await open()
  if (here !== 'Give 5') write(here)
  store.setItem(draft, JSON.stringify(sent))
  const key = persist.user.fullKey(draft)!
  // Read before the removal, because the composer compares its text with the deleted value: `Give
  // 5 mg` contains `Give 5`, so the field is cleared, while `ok` does not, so the draft is stored
  // again.
  const oldValue = localStorage.getItem(key)
  store.removeItem(draft)
  // Browsers fire this event only in other documents, so the test plays the other tab itself.
  window.dispatchEvent(new StorageEvent('storage', { key, oldValue }))
  expect(field.textContent).toBe(left)
  expect(store.getItem(draft, '')).toBe(left)
})

it('leaves the draft of another tab alone', async () => {
  const { write, send } = await open()
  persist.user.obfuscation.setItem('msg:ward-7b', JSON.stringify('Potassium 6.8'))
  write('ok')
  await send()
  expect(persist.user.obfuscation.getItem('msg:ward-7b')).toBe('Potassium 6.8')
})

it('sends a text that is written right after a message, and none twice', async () => {
  const { submit, write, send } = await open()
  for (const text of ['5 mg', '10 mg']) {
    write(text)
    await send()
    await send()
  }
  expect(submit.mock.calls).toEqual([['5 mg'], ['10 mg']])
})

it('keeps the text until the host has accepted it, and can be sent right after a refusal', async () => {
  let answer!: (isAccepted: boolean) => void
  const beforeSubmit = vi.fn(() => new Promise<boolean>((resolve) => (answer = resolve)))
  const { field, submit, write, send } = await open({ beforeSubmit })
  write('Stop heparin')
  await send()
  await send()
  expect(beforeSubmit).toHaveBeenCalledOnce()
  answer(false)
  await nextTick()
  expect(submit).not.toHaveBeenCalled()
  expect(field.textContent).toBe('Stop heparin')

  await send()
  // `beforeSubmit` has been called again, so `answer` now settles the second promise.
  answer(true)
  await vi.waitFor(() => expect(submit).toHaveBeenCalledOnce())
  expect(field.textContent).toBe('')
})
