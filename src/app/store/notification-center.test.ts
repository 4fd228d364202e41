/*
 * Builds a root from the notification mixin with one organisation and one team, then checks the
 * order, the paths and the HTML of the computed list.
 */
import { expect, test } from 'vitest'
import type { MainRoot } from '@/core/root'
import { testRoot } from '@/core/store/test-root'
import { notificationCenterMixin } from './notification-center'

test('invitations come before requests, and names are escaped', () => {
  const me = { user_uid: 'me', level: 'ADMIN' }
  const asking = { user_uid: 'other', level: 'PENDING_REQUEST' }
  const invited = { user_uid: 'me', level: 'PENDING_INVITE' }
  const { root } = testRoot({
    slices: [notificationCenterMixin],
    members: {
      userObj: { user_uid: 'me' },
      myOrgs: [
        {
          org_uid: 'o',
          org_name: '<b>Ward</b>',
          approved: true,
          level: 'ADMIN',
          members: [me, asking, asking],
        },
      ],
      myTeams: [{ team_uid: 't', name: 'ICU', myLevel: 'PENDING_INVITE', members: [invited] }],
    },
  })
  const items = (root as MainRoot).notificationCenter
  // The team's invitation precedes the organisation's requests, although organisations are
  // gathered first. The last entry asks for a position, because `me` has no `org_position`.
  expect(items.map(({ path }) => path)).toEqual(['/teams/t', '/orgs/o/people', '/orgs/o'])
  expect(items[1]).toMatchObject({
    text: '&lt;b&gt;Ward&lt;/b&gt;',
    label: '<span data-count-item="2"></span> REQUESTS',
  })
})
