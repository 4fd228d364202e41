import { expect, test } from 'vitest'
import { levelLabel } from './level-label'

test.each([
  ['ADMIN', {}, 'Admin'],
  ['MEMBER_INACTIVE', {}, 'Member'],
  ['MEMBER_INACTIVE', { full: true }, 'Inactive Member'],
  ['MEMBER_INACTIVE', { full: true, reverse: false }, 'Member Inactive'],
  ['PENDING_INVITE', {}, 'Invited'],
  ['REMOVED', {}, null],
  ['REMOVED', { exclude: [] }, 'Removed'],
  [null, {}, null],
])('%s %o is called %s', (level, options, label) => expect(levelLabel(level, options)).toBe(label))
