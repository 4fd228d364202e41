import { expect, test } from 'vitest'
import { loadLinkDetector, replaceLinks } from './links'

const long = 'a'.repeat(60)

test.each([
  [`https://zozi.example/${long}`, `https://zozi.example/aaaaaaaaa…${'a'.repeat(30)}`],
  [
    `https://zozi.example.sign-in.wards.somewhere.test/${long}`,
    `https://zozi.example.sign-in.wards.somewhere.test…${'a'.repeat(30)}`,
  ],
])('a long link is shortened, and still tells where it leads: %s', async (link, shown) => {
  await loadLinkDetector()
  const root = { zoziParseURI: () => ({ type: 'external' }) } as never
  expect(replaceLinks(link, root, (anchor) => anchor.replace(/<.*?>/g, ''))).toBe(shown)
})
