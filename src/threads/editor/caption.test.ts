import { expect, test } from 'vitest'
import { parseMediaMessage } from './caption'

test.each([
  ['New right lower zone change | Uploaded Chest film.jpg', 'New right lower zone change'],
  ['Uploaded Gas 0755.pdf', ''],
  ['Uploaded 2 files', ''],
  ['Uploaded the wrong film', 'Uploaded the wrong film'],
  ['See the film{subtext:1 file}', 'See the film'],
  ['Uploaded twice by mistake | Uploaded Gas 0755.pdf', 'Uploaded twice by mistake'],
])('the caption of "%s"', (text, caption) => {
  expect(parseMediaMessage(text, [{ name: 'Gas 0755.pdf' }])).toBe(caption)
})
