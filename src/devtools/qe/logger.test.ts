import { beforeEach, expect, test, vi } from 'vitest'
import type { Root } from '@/core/root'
import { QELogger } from './logger'
import { getQeData, pressEvent } from './qe-data'

vi.mock('@/core/deployment', async (original) => ({
  ...(await original<object>()),
  productDomain: 'localhost',
}))

const qeLog = vi.fn()
const userObj = { token: '' as string | null }
new QELogger({ qeLog, userObj } as unknown as Root)

beforeEach(() => {
  vi.useFakeTimers()
  qeLog.mockClear()
  userObj.token = 'a token'
  document.body.innerHTML = `
    <section data-qe-new="team-settings">
      <button data-qe-new=" action:remove-team|Ward 7B: "><i></i></button>
      <b data-qe-log-skip data-qe-new="copy"></b>
    </section>
    <p></p>`
})

const press = (selector: string, type = pressEvent) => {
  document.querySelector(selector)!.dispatchEvent(new Event(type, { bubbles: true }))
}

test('a press is reported with the marks around it, without text that users wrote', () => {
  press('i')
  vi.runAllTimers()
  expect(qeLog).toHaveBeenCalledExactlyOnceWith({
    activity: 'team-settings/action:remove-team',
    event_type: `${pressEvent}:button:app`,
  })
})

test.each([
  ['outside of every mark', () => press('p')],
  ['on what says that it is not to be reported', () => press('b')],
  ['that becomes a right click', () => (press('i'), press('i', 'contextmenu'))],
  ['before a user has signed in', () => ((userObj.token = null), press('i'), (userObj.token = 'late'))],
])('no press is reported %s', (_, happen) => {
  happen()
  vi.runAllTimers()
  expect(qeLog).not.toHaveBeenCalled()
})

test('the Tab key is reported in batches of ten', () => {
  const button = document.querySelector('button')!
  button.className = 'line'
  button.focus()
  for (let count = 0; count < 19; count++)
    button.dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab', bubbles: true }))
  expect(qeLog).toHaveBeenCalledExactlyOnceWith({
    activity: `/tabCount/10/${Array(10).fill('button[class="line"]').join(':')}`,
    event_type: 'tabCount',
  })
})

test('a selector contains the whole mark, with special characters escaped', () => {
  const target = document.querySelector('button')!
  target.dataset.qeNew = 'team|the "old" ward: north'
  const { qeSelectorSegments, qeType } = getQeData({ type: pressEvent, target })
  expect(qeSelectorSegments.at(-1)).toBe(String.raw`[data-qe-new="team|the \"old\" ward: north"]`)
  expect(qeType).toBe('')
})
