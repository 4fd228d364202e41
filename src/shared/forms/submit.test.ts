import { h, reactive } from 'vue'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createMemoryHistory, createRouter } from 'vue-router'
import { followDestination } from '@/core/destination'
import type { Envelope } from '@/core/protocol/envelope'
import type { MainRoot } from '@/core/root'
import { requests } from '@/core/store/requests'
import SubmitButton from './SubmitButton.vue'
import { loader } from '../store/loader'
import { mount } from '../test-mount'
import type { Outcome } from './submit'
import { useSubmit } from './submit'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const late = () => new Promise((resolve) => setTimeout(resolve, 12_000))

/** Mounts a form. The server answers so late that the page's loader would be shown. */
function form(key: string | undefined, answer?: Envelope) {
  let form!: ReturnType<typeof useSubmit>
  const Form = {
    setup() {
      form = useSubmit(key)
      return () => h(SubmitButton, { sending: form.sending.value, failed: form.failed.value }, () => 'Save')
    },
  }
  const toast = vi.fn()
  const send = vi.fn(() => late().then(() => answer))
  const services = {
    beforeCreate(this: object) {
      Object.assign(this, { $toaster: { response: toast }, yarv: { send } })
    },
  }
  return { ...mount(Form, {}, {}, undefined, [services, requests, loader]), form, toast, send }
}

test.each<[string, Envelope | undefined, boolean]>([
  ['a success', { message: 'Welcome' }, true],
  ['a refusal', { error: 'No' }, false],
  ['field errors alone', { errors: { name: 'Too long' } }, false],
  ['a lost reply', undefined, false],
])('%s: nothing is sent twice, and button, toast and result are correct', async (_, answer, isDone) => {
  for (const key of ['profile-edit', undefined]) {
    const { form: sent, root, element, toast, send } = form(key, answer)
    const submit = () => sent.submit(() => root.wsApi('resend-email-confirmation'))
    const given = submit()
    await vi.advanceTimersByTimeAsync(10_000)
    root.loading(false)
    void submit()
    await vi.advanceTimersByTimeAsync(0)
    expect(element.textContent).toBe('Sending…')
    await vi.advanceTimersByTimeAsync(2000)
    expect([element.textContent, send.mock.calls.length]).toEqual([isDone ? 'Done!' : 'Failed!', 1])
    expect([!!(await given), toast.mock.calls.length]).toEqual([isDone, isDone ? 0 : 1])
    expect(sent.errors.value).toEqual(answer?.errors ?? {})
    await vi.advanceTimersByTimeAsync(1000)
    expect(element.textContent).toBe('Save')
  }
})

test.each<[string, (root: MainRoot) => Promise<Outcome>, number]>([
  ['has told the user itself', async () => false, 0],
  ['breaks', () => Promise.reject(new Error('Missing parameter')), 1],
])('a command that %s is no success, and its button can be pressed again', async (_, command, toasts) => {
  const { form: sent, root, toast } = form(undefined)
  expect(await sent.submit(() => command(root))).toBeUndefined()
  expect([toast.mock.calls.length, sent.failed.value, sent.sending.value]).toEqual([toasts, true, false])
  expect(await sent.submit(async () => true)).toBe(true)
})

test.each([undefined, 'ask'])(
  'a command that follows a success is sent, and `sending` stays true until its reply',
  async (key) => {
    const { form: sent, root, send } = form(key, { message: 'Saved' })
    const submit = (done?: () => void) => sent.submit(() => root.wsApi('resend-email-confirmation'), done)
    void submit(() => void submit())
    await vi.advanceTimersByTimeAsync(12_000)
    expect([send.mock.calls.length, sent.sending.value]).toEqual([2, true])
    await vi.advanceTimersByTimeAsync(12_000)
    expect(sent.sending.value).toBe(false)
  },
)

test.each<[string, Partial<Record<'path' | 'heading' | 'user_uid' | 'open', string>>, unknown[]]>([
  ['a success opens the next screen', {}, ['forgotten', 'opened']],
  ['a success opens nothing when the user has left the page', { path: '/messages' }, ['forgotten']],
  ['a success opens nothing when the user has chosen another page', { heading: '/messages' }, ['forgotten']],
  ['a success opens nothing when the dialog is closed', { open: 'no' }, ['forgotten']],
  ['a success changes nothing for the next user', { user_uid: 'tom' }, []],
])('%s', async (_, change, expected) => {
  const place = reactive({ path: '/teams/new', user_uid: 'amelia', open: 'yes' })
  const $router = createRouter({
    history: createMemoryHistory(),
    routes: [{ path: '/:any*', component: {} }],
  })
  followDestination($router)
  // Simulates a page that loads slowly.
  $router.beforeEach(() => new Promise(() => {}))
  const members = {
    $router,
    $route: place,
    userObj: place,
    succeeded: (reply: Envelope) => !reply.error,
    $toaster: { response: vi.fn() },
  }
  let form!: ReturnType<typeof useSubmit>
  const Form = { setup: () => ((form = useSubmit()), () => null) }
  mount({ render: () => place.open === 'yes' && h(Form) }, {}, members)
  const followed: string[] = []
  const send = async (step: <T>(answer: Promise<T>) => Promise<T>) => {
    await step(late())
    if (change.user_uid) followed.push('files of the one before')
    return {}
  }
  const given = form.submit(send, () => followed.push('forgotten'))
  Object.assign(place, change)
  if (change.heading) void $router.push(change.heading)
  await vi.advanceTimersByTimeAsync(12_000)
  if (await given) followed.push('opened')
  expect(followed).toEqual(expected)
  expect(members.$toaster.response).not.toHaveBeenCalled()
})

test('a reply is not shown after another user has signed in', async () => {
  const { root, toast } = form(undefined)
  Object.assign(root, { userObj: { user_uid: 'amelia' } })
  const answer = root.wsApi('resend-email-confirmation')
  await vi.advanceTimersByTimeAsync(0)
  Object.assign(root, { userObj: { user_uid: 'tom' } })
  await vi.advanceTimersByTimeAsync(12_000)
  expect([root.succeeded(await answer), toast.mock.calls]).toEqual([false, []])
})
