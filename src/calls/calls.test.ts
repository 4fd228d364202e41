/*
 * Pins the results of the tile layout and the volume meter with fixed numbers, without rendering
 * anything.
 */
import { expect, test } from 'vitest'
import { focusLayout, getOptimalWidth } from './tile-layout'
import { loudness } from './volume-meter'

test.each([
  [1, 1130],
  [2, 600],
  [3, 565],
  [40, 359],
])('%i tiles in 1200 × 636 pixels are at most %i pixels wide', (count, width) =>
  expect(getOptimalWidth(360, count, { width: 1200, height: 636 })).toBe(width),
)

// The wide room gives 'side-to-side' for both picture shapes; without a desktop the same room
// gives 'top-to-bottom'.
test.each([
  ['a wide picture', 1200, 600, 16 / 9, true, 'side-to-side'],
  ['an upright picture', 1200, 600, 9 / 16, true, 'side-to-side'],
  ['a wide picture in a high room', 700, 900, 16 / 9, true, 'top-to-bottom'],
  ['any picture on a phone', 1200, 600, 16 / 9, false, 'top-to-bottom'],
])('%s', (_, width, height, ratio, isDesktop, view) =>
  expect(focusLayout({ width, height }, ratio, isDesktop, 900).view).toBe(view),
)

// Negative samples count as well: -0.01 gives 3, above the 2 of 0.0064.
test.each([
  [0, 0],
  [0.0064, 2],
  [-0.01, 3],
  [1, 35],
])('samples of %d have the level %i', (sample, level) =>
  expect(loudness(new Float32Array(2048).fill(sample))).toBe(level),
)
