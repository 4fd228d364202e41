import { expect, test } from 'vitest'
import type { KnownUser } from '@/core/records/people'
import type { Root } from '@/core/root'
import { presenceOf } from './presence'

const later = Date.now() + 60_000

test.each<[string, Partial<KnownUser>, boolean, string, string]>([
  ['offline', {}, false, 'OFFLINE', 'Offline'],
  ['online', { online: true }, false, 'AVAILABLE', 'Online'],
  [
    'busy',
    { online: true, online_status: { type: 'BUSY', text: 'In theatre' } },
    false,
    'BUSY',
    'In theatre',
  ],
  ['deactivated', { online: true, deactivated: true }, false, 'DEACTIVATED', 'Deactivated'],
  [
    'snoozed',
    { online: true, pause_notifications_timestamp: later },
    false,
    'AVAILABLE',
    'notifications snoozed',
  ],
  [
    'busy and snoozed',
    { online: true, online_status: { type: 'BUSY', text: 'Busy' }, pause_notifications_timestamp: later },
    false,
    'BUSY',
    'Busy, notifications snoozed',
  ],
  ['snoozed, for guests', { online: true, pause_notifications_timestamp: later }, true, 'OFFLINE', 'Offline'],
])('the presence of a user %s', (_, user, isGuestApp, type, text) => {
  const root = { config: { isGuestApp }, userObj: { user_uid: 'me' }, userSettings: {} } as unknown as Root
  expect(presenceOf(root, { user_uid: 'them', ...user } as KnownUser)).toMatchObject({ type, text })
})

test('the snooze of the signed-in user comes from their settings', () => {
  const root = {
    config: {},
    userObj: { user_uid: 'me' },
    userSettings: { pause_notifications_timestamp: later },
  } as unknown as Root
  expect(presenceOf(root, { user_uid: 'me', online: true } as KnownUser).isSnoozed).toBe(true)
})
