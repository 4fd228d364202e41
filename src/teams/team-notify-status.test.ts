/*
 * Checks which areas `teamNotifyStatus` reports as off or muted, and when it gives null.
 */
import { expect, test } from 'vitest'
import type { KnownTeam, TeamNotifications } from '@/core/records/teams'
import { teamNotifyStatus } from './team-notify-status'

const off = { notify: 'NO' } as const
const silent = { notify: 'YES', silent: true } as const

// A row without a level runs as MEMBER. In the third row "team_all" is muted from the start and
// the chat is off, so both lists are filled and the silent cases are not named.
test.each<[TeamNotifications, ReturnType<typeof teamNotifyStatus>, KnownTeam['myLevel']?]>([
  [{ notify: 'YES', team_chat: { notify: 'YES' } }, null],
  [
    { notify: 'NO', team_chat: off },
    { off: 'team_all', muted: '' },
  ],
  [
    { notify: 'YES', silent: true, team_chat: off, team_cases: silent },
    { off: 'team_chat', muted: 'team_all' },
  ],
  [
    { notify: 'YES', team_chat: silent, team_cases: silent },
    { off: '', muted: 'team_chat team_cases' },
  ],
  [{ notify: 'NO' }, null, 'ADMIN_INACTIVE'],
  [{ silent: true }, null],
])('%j is shown as %j', (notifications, status, myLevel = 'MEMBER') => {
  expect(teamNotifyStatus({ myLevel, notifications } as KnownTeam)).toEqual(status)
})
