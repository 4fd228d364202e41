import { expect, test } from 'vitest'
import type { CaseThread } from '@/core/store/chat-lists'
import { caseOfThread } from './context'

test.each([
  ['it is not claimed', null, 'icu'],
  ['the second team has claimed it', 'respiratory', 'respiratory'],
  ['it was claimed for a team that no longer has it', 'pharmacy', 'icu'],
])('finds the case that stands for a conversation when %s', (_, claimed_from_team, expected) => {
  const claim = { claimed_by: claimed_from_team && 'amelia', claimed_from_team }
  const cases = ['icu', 'respiratory'].map((team_uid) => ({ team_uid, ...claim }))
  expect(caseOfThread({ cases } as CaseThread)?.team_uid).toBe(expected)
})
