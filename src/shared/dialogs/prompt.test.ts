import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Prompt } from './prompt'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const title = () => document.querySelector('.prompt-outer h2')?.textContent
const answer = (action: string) =>
  document.querySelector<HTMLElement>(`.prompt-outer [data-action="${action}"] span`)!.click()

test('a question that follows an answer or a dismissal stays', async () => {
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
