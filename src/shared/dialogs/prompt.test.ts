import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick, ref } from 'vue'
import { Prompt } from './prompt'

beforeEach(() => {
  vi.useFakeTimers()
  document.body.replaceChildren()
})
afterEach(() => void vi.useRealTimers())

const title = () => document.querySelector('.prompt-outer h2')?.textContent
const answer = (action: string) =>
  document.querySelector<HTMLElement>(`.prompt-outer [data-action="${action}"] span`)!.click()

test('a question that opens right after an answer or a dismissal stays open', async () => {
  Prompt.yesNo('Discard?').yes(() => Prompt.ok('Discarded'))
  answer('yes')
  await vi.advanceTimersByTimeAsync(200)
  expect(title()).toBe('Discarded')
  Prompt.dismiss()
  await vi.advanceTimersByTimeAsync(50)
  Prompt.yesNo('Unable to login')
  await vi.advanceTimersByTimeAsync(200)
  expect(title()).toBe('Unable to login')
  Prompt.dismiss()
  await vi.advanceTimersByTimeAsync(90)
  expect(title()).toBeUndefined()
})

test('only the buttons of the shown question answer it', () => {
  const replaced = vi.fn()
  const given = vi.fn()
  Prompt.yesNo('First').yes(replaced)
  Prompt.yesNo('Remove <b data-action="yes">Tom</b>?').yes(given)
  document.querySelector<HTMLElement>('.prompt-outer b')!.click()
  expect(given).not.toHaveBeenCalled()
  answer('yes')
  expect(given).toHaveBeenCalledOnce()
  expect(replaced).not.toHaveBeenCalled()
})

test('every question is answered, also one that is replaced or dismissed', async () => {
  const [replaced, dismissed, confirmed] = ['First', 'Second', 'Third'].map((name) => {
    if (name === 'Third') Prompt.dismiss()
    return Prompt.yesNo(name).answer
  })
  answer('yes')
  expect(await Promise.all([replaced, dismissed, confirmed])).toEqual([false, false, true])
})

test('an outdated question is replaced by the reason', async () => {
  const claimer = ref<string>()
  const remove = vi.fn()
  const question = { while: () => !claimer.value, outdated: 'Leila has claimed the case' }
  Prompt.yesNo('Remove access?', '', question).yes(remove)
  claimer.value = 'leila'
  await nextTick()
  expect(title()).toBe('Leila has claimed the case')
  answer('yes')
  expect(remove).not.toHaveBeenCalled()
})

test('a question with a checkbox waits for the sanitiser, and for a tick before "yes" works', async () => {
  vi.resetModules()
  const { Prompt, casesAnyClaimedEnhancePrompt } = await import('./prompt')
  const leave = vi.fn()
  const prompt = Prompt.yesNo('Leave Team?', '', {
    afterButtonText: '<label><input type="checkbox">OK</label>',
  })
  casesAnyClaimedEnhancePrompt(prompt)
  prompt.yes(leave)
  expect(title()).toBeUndefined()
  await vi.waitFor(() => expect(title()).toBe('Leave Team?'))
  await nextTick()
  answer('yes')
  expect(leave).not.toHaveBeenCalled()
  document.querySelector<HTMLInputElement>('.prompt-outer input')!.click()
  answer('yes')
  expect(leave).toHaveBeenCalledOnce()
})
