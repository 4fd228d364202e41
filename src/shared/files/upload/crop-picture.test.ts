import { expect, test } from 'vitest'
import { keepCovered } from './crop-picture'

test.each([
  ['begins with the shorter side across the frame', [0, 0, 0], [0, 0, 0.5]],
  ['moves along the longer side to its end, and not across', [900, 900, 0.5], [100, 0, 0.5]],
  ['the same the other way', [-900, -900, 0.5], [-100, 0, 0.5]],
  ['moves both ways when it is larger', [150, -900, 1], [150, -100, 1]],
  ['comes back when it gets smaller', [150, -100, 0.5], [100, 0, 0.5]],
  ['has no largest size', [0, 0, 40], [0, 0, 40]],
])('a picture under its frame %s', (_, [x, y, scale], [atX, atY, atScale]) => {
  const crop = keepCovered({ x: x!, y: y!, scale: scale! }, { width: 800, height: 400 }, 200)
  expect(crop.x).toBeCloseTo(atX!)
  expect(crop.y).toBeCloseTo(atY!)
  expect(crop.scale).toBe(atScale)
})
