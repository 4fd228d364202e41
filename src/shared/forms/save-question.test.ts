import { ref } from 'vue'
import type { NavigationGuard } from 'vue-router'
import { afterEach, expect, test, vi } from 'vitest'
import { Prompt } from '../dialogs/prompt'
import { mount } from '../test-mount'
import { useSaveQuestion } from './save-question'

const settings = { path: '/teams/:team_uid/settings/:tab?' }
const icu = { matched: [settings], params: { team_uid: 'icu', tab: '' } }
const away = { matched: [{ path: '/teams' }], params: {} }

function leave(to: object, { isDirty = true, isSaved = true, token = 'abc', isSending = false } = {}) {
  let guard!: NavigationGuard
  const form = {
    isDirty: ref(isDirty),
    save: vi.fn(async () => isSaved),
    reset: vi.fn(),
    sending: ref(isSending),
  }
  const Form = {
    setup() {
      useSaveQuestion(form)
      return () => null
    },
  }
  const $router = { beforeEach: (given: NavigationGuard) => ((guard = given), () => {}) }
  mount(Form, {}, { $router, $prompt: Prompt, userObj: { token } })
  return { form, answer: guard.call(undefined, to as never, icu as never, () => {}) }
}
function press(key: string) {
  const button = document.querySelector<HTMLElement>(`[data-action="${key}"]`)
  if (button) return button.click()
  document.querySelector('[role=alertdialog]')!.dispatchEvent(new KeyboardEvent('keydown', { key }))
}

test.each([
  ['an unchanged form', away, { isDirty: false }],
  ['a tab of the same form', { ...icu, params: { team_uid: 'icu', tab: 'guests' } }, {}],
  ['a user who has been signed out', away, { token: '' }],
])('there is no question for %s', (_, to, state) => {
  expect(leave(to, state).answer).toBe(true)
})

test.each([
  ['yes', true, true],
  ['yes', false, false],
  ['no', false, true],
  ['Escape', false, false],
])('the answer "%s" to the question (saved: %s) leaves the page: %s', async (action, isSaved, leaves) => {
  const { answer, form } = leave({ ...icu, params: { team_uid: 'ed', tab: '' } }, { isSaved })
  press(action)
  expect(await answer).toBe(leaves)
  const calls = [form.save, form.reset].map(({ mock }) => mock.calls.length)
  expect(calls).toEqual([Number(action === 'yes'), Number(action === 'no')])
})

afterEach(() => void vi.useRealTimers())
test.each<[string, { after: number; isSaved: boolean } | undefined, string | undefined]>([
  ['a success', { after: 3000, isSaved: true }, undefined],
  ['a refusal', { after: 3000, isSaved: false }, 'Do you want'],
  ['none in time', undefined, 'The server has not answered'],
])('the question waits for the reply to a save: %s', async (_, reply, question) => {
  vi.useFakeTimers()
  const { answer, form } = leave(away, { isSending: true })
  const asked = () => document.querySelector('[role=alertdialog]')?.textContent
  await vi.advanceTimersByTimeAsync(reply?.after ?? 4900)
  expect(asked()).toBeUndefined()
  if (reply) form.isDirty.value = !reply.isSaved
  form.sending.value = !reply
  await vi.advanceTimersByTimeAsync(200)
  if (question) expect(asked()).toContain(question)
  else expect(await answer).toBe(true)
})
