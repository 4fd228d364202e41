import { expect, test } from 'vitest'
import type { CaseThread } from '@/core/store/chat-lists'
import { caseOfThread } from './context'

test.each([
  ['nobody has claimed it', null, 'icu'],
  ['the second team works on it', 'respiratory', 'respiratory'],
  ['whoever has it claimed it for a team that is gone', 'pharmacy', 'icu'],
])('of the cases of one conversation one stands for all: %s', (_, claimed_from_team, expected) => {
  const claim = { claimed_by: claimed_from_team && 'amelia', claimed_from_team }
  const cases = ['icu', 'respiratory'].map((team_uid) => ({ team_uid, ...claim }))
  expect(caseOfThread({ cases } as CaseThread)?.team_uid).toBe(expected)
})
