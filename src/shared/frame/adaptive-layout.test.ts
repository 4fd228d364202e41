import { expect, test } from 'vitest'
import { arrange, heightRange } from './adaptive-layout'

const wide = { isMobile: false, screen: [1440, 900] as [number, number], width: 1140 }
const upright = { isMobile: false, screen: [800, 950] as [number, number], width: 600 }
const tall = { isMobile: false, screen: [1080, 1920] as [number, number], width: 900 }
const phone = { isMobile: true, screen: [390, 844] as [number, number], width: 390 }

test.each([
  ['a wide window', wide, false, { isColumn: false, isTabbed: false, aObscured: false, topAt: 'start' }],
  ['an upright window', upright, false, { isColumn: true, isTabbed: true, aObscured: true, topAt: 'start' }],
  ['an upright window, reversed', upright, true, { isTabbed: true, topAt: 'end' }],
  ['a tall window, reversed', tall, true, { isColumn: true, isTabbed: false, topAt: 'b' }],
  ['a phone', phone, false, { isColumn: true, isTabbed: true, aObscured: false, topAt: 'start' }],
])('the panes in %s', (_, around, columnReverse, expected) => {
  const has = { a: true, b: true, top: true }
  const state = arrange({ ...around, has, columnReverse, columnTabbed: true, bCollapsed: false })
  expect(state).toMatchObject(expected)
})

test('a low layout still shows pane b', () => {
  expect(heightRange(400)).toEqual([200, 264])
  expect(heightRange(250)).toEqual([200, 165])
})
