/*
 * Checks the order of the system messages and the wording of the notification status, in the main
 * app and the guest app. The clock starts at 14:00 on 17 March 2026, because the text for a pause
 * depends on the current day.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { UserSettings } from '@/core/records/own-user'
import { testRoot } from '@/core/store/test-root'
import { systemMessages } from './system-messages'

beforeEach(() => void vi.useFakeTimers({ now: new Date(2026, 2, 17, 14) }))
afterEach(() => void vi.runOnlyPendingTimers().useRealTimers())

const open = (userSettings: UserSettings = {}, isGuestApp = false) =>
  testRoot({ slices: [systemMessages], config: { isGuestApp }, members: { userSettings } }).root

test('the most urgent message is on top, and each key appears once', () => {
  const root = open({ notifications: { notify: 'NO' } })
  root.notificationStatusSystemMessage()
  for (const [key, level] of [
    ['install', 'NORMAL'],
    ['update', 'HIGH'],
    ['outage', 'URGENT'],
    ['push', 'NORMAL'],
    ['install', 'URGENT'],
  ] as const)
    root.addSystemMessage({ key, level, text: key })
  // NORMAL weighs 0 and STATUS_BAR -1, so the status comes last although it was added first. The
  // second `install` is dropped despite being URGENT; the first stays ahead of `push` because the
  // sort is stable.
  expect(root.systemMessages.map(({ key }) => key)).toEqual([
    'outage',
    'update',
    'install',
    'push',
    'STATUS_BAR',
  ])
})

const at = (day: number, hour: number) => new Date(2026, 2, day, hour).getTime()
const on = { notify: 'YES' } as const

// Each row holds the settings, the status in the main app and the status for guests, where
// undefined means no message. Guests see no pills for single sections, but get `[change]` during a
// pause.
test.each<[UserSettings, string | undefined, string?]>([
  [{}, undefined],
  [{ notifications: on }, undefined],
  [{ notifications: { notify: 'NO' } }, 'Notifications [off]', 'Notifications [off]'],
  [
    { notifications: { ...on, patients: { silent: true }, cases: { notify: 'NO', silent: true } } },
    'Notifications [Patients] [Cases]',
  ],
  [{ notifications: { ...on, silent: true, patients: { silent: true } } }, 'Notifications [muted]'],
  ...(
    [
      [at(17, 17), '5:00 PM'],
      [at(18, 8), 'tomorrow at 8:00 AM'],
      [at(20, 8), 'Mar 20 2026 at 8:00 AM'],
    ] as const
  ).map(([end, text]): [UserSettings, string, string] => [
    { notifications: on, pause_notifications_timestamp: end },
    `Notifications paused until ${text}`,
    `Notifications paused until ${text} [change]`,
  ]),
])('the notification status for %o', (settings, status, forGuests) => {
  const shown = (isGuest: boolean) => {
    const root = open(settings, isGuest)
    root.notificationStatusSystemMessage()
    const [message] = root.systemMessages
    // Removes the icon's markup and the space after it, which leaves `[off]` or `[Patients]`.
    const pills = message?.action?.map(({ text }) => `[${text.replace(/<.*> ?/, '')}]`) ?? []
    return message && [message.text, ...pills].join(' ')
  }
  expect([shown(false), shown(true)]).toEqual([status, forGuests])
})

test('after midnight the end of a pause is no longer shown as "tomorrow"', async () => {
  const root = open({ notifications: on, pause_notifications_timestamp: at(18, 8) })
  root.notificationStatusSystemMessage()
  // Moves the clock 11 hours, to 01:00 the next day. The new text must come from the slice's own
  // watcher, as the test requests no second update.
  await vi.advanceTimersByTimeAsync(at(18, 1) - Date.now())
  expect(root.systemMessages.map(({ text }) => text)).toEqual(['Notifications paused until 8:00 AM'])
})
