import { expect, test, vi } from 'vitest'
import type { Root } from '@/core/root'
import { normaliseQeSegment, QETabCount } from './qe-helpers'

test('the Tab key is reported ten presses at a time', () => {
  const qeLog = vi.fn()
  QETabCount({ qeLog } as unknown as Root)
  const button = Object.assign(document.createElement('button'), { className: 'line' })
  document.body.append(button)
  button.focus()
  for (let press = 0; press < 19; press++)
    button.dispatchEvent(new KeyboardEvent('keydown', { key: 'Tab', bubbles: true }))
  expect(qeLog).toHaveBeenCalledExactlyOnceWith({
    activity: `/tabCount/10/${Array(10).fill('button[class="line"]').join(':')}`,
    event_type: 'tabCount',
  })
})

test.each([
  [' :action:back: ', 'action:back'],
  ['::', ''],
])('a segment "%s"', (text, normal) => {
  expect(normaliseQeSegment(text)).toBe(normal)
})
