/*
 * Checks how a link's JSON text becomes a path, by running `readTabPage` and `tabTarget` together,
 * including the fallback for unknown types and unreadable text.
 */
import { expect, test } from 'vitest'
import { readTabPage, tabTarget } from './tab-target'

const all = { team_uid: 't', case_id: 7, group_uid: 'g', patient_uid: 'p', org_uid: 'o', hash: '12' }

// All rows share the same ids and hash, so only the type decides the path; `case-actionable` is
// the one known type here that drops the hash.
test.each([
  ['chat-message', '/messages/g#12'],
  ['team-message', '/teams/t/chat#12'],
  ['new-case', '/teams/t/case/7#12'],
  ['patient-create-remote', '/patients/p#12'],
  ['org-post', '/orgs/o/feed#12'],
  ['case-actionable', '/teams/t/case/7'],
  ['something-new', '/messages'],
])('a link to %s opens %s', (type, target) => {
  expect(tabTarget(readTabPage(JSON.stringify({ ...all, type })), 'me')).toBe(target)
})

test('the user who sent a case opens it among their own cases', () => {
  const page = { ...all, type: 'case-message', case_creator: 'me' }
  expect(tabTarget(page, 'me')).toBe('/cases/g#12')
  expect(tabTarget(page, 'somebody else')).toBe('/teams/t/case/7#12')
  // Text that is not JSON reads as an empty page, which has no type and so gets the default path.
  expect(tabTarget(readTabPage('not for us'), 'me')).toBe('/messages')
})
