import { expect, test } from 'vitest'
import type { PhoneShell } from '@/core/phone-shell'
import { saveOnPhone } from './save-on-phone'

test('a file is written piece by piece and arrives whole', async () => {
  const bytes = Uint8Array.from({ length: 1_000_000 }, (_, at) => at % 251)
  const written: string[] = []
  const shared: unknown[] = []
  const phone = {
    files: {
      write: async (name: string, content: string) => (written.push(content), `file:///documents/${name}`),
      append: async (_: string, content: string) => void written.push(content),
    },
    share: async (file: unknown) => void shared.push(file),
  } as unknown as PhoneShell

  await saveOnPhone(phone, new Blob([bytes]), '../Chest film.jpg')
  expect(written.map((content) => atob(content).length)).toEqual([393_216, 393_216, 213_568])
  const whole = Uint8Array.from(atob(written.join('')), (character) => character.charCodeAt(0))
  expect(whole.every((byte, at) => byte === bytes[at])).toBe(true)
  const title = expect.stringMatching(/^\d{6}_\d{4}-\.\._Chest film\.jpg$/)
  expect(shared).toEqual([{ title, url: expect.stringMatching(/^file:\/\/\/documents\/[^/]+$/) }])
})
