import { expect, test, vi } from 'vitest'
import type { NotificationSubject } from '@/core/protocol/unreads'
import type { Root } from '@/core/root'
import { getPushTargetUrl } from './push-target'
import { ToasterAPI } from './toaster'
import { toastNotify } from './messages'
import { showThread } from './shown-threads'

const inCase = { group_uid: 'g', team_uid: 't', case_id: 7 }

test.each<[subject: NotificationSubject, target: string | undefined, guestTarget?: string]>([
  [{ type: 'chat-message', group_uid: 'g' }, '/messages/g#force-scroll-to-bottom'],
  [{ type: 'chat-message', ...inCase, isTeamCase: true }, '/teams/t/case/7#force-scroll-to-bottom'],
  [{ type: 'chat-message', ...inCase }, '/cases/g#force-scroll-to-bottom'],
  [
    { type: 'chat-message', ...inCase, individual_uid: 'i', send_from_team: 't' },
    '/cases/g#force-scroll-to-bottom',
  ],
  [{ type: 'chat-message', ...inCase, individual_uid: 'i' }, '/cases/team/t/7/#force-scroll-to-bottom'],
  [
    { type: 'chat-message', ...inCase, isTeamCase: true, is_guest_link: true, original_team_uid: 'o' },
    '/teams/t/case/7#force-scroll-to-bottom',
    '/chat/o/g',
  ],
  [{ type: 'team-message', team_uid: 't' }, '/teams/t/chat#force-scroll-to-bottom'],
  [{ type: 'patient-update', patient_uid: 'p' }, '/patients/p'],
  [{ type: 'new-org-post', postObj: { org_uid: 'o', post_id: 3 } }, '/orgs/o?announcement=3'],
  [{ type: 'something-new' }, undefined],
])('%j opens %s', (subject, targetUrl, guestTargetUrl) => {
  expect(getPushTargetUrl(subject, true)).toEqual({ targetUrl, guestTargetUrl })
})

test('shows messages of threads that are not in view, and calls everywhere', async () => {
  let toasts: string[] = []
  const root = {
    $route: { params: {} },
    $toaster: { show: (markup: string) => toasts.push(markup) },
    config: { buildInfo: { appType: 'web' } },
    notificationSounds: [],
    userSettings: {},
  } as unknown as Root
  const notify = async (group_uid: string, more: object = {}) => {
    toasts = []
    const data = { type: 'chat-message', group_uid, ...more }
    await toastNotify(root, { title: 'Tom <i>', body: `${'5'.repeat(79)}&lt;b&gt;`, data })
    return toasts
  }
  const shown = [`<b>Tom &lt;i&gt;</b><p>${'5'.repeat(79)}&lt;...</p>`]

  const leave = showThread('open')
  expect(await notify('other')).toEqual(shown)
  expect(await notify('open')).toEqual([])
  expect(await notify('other', { is_guest_link: true })).toEqual([])
  vi.stubGlobal(
    'Audio',
    class {
      play = async () => {}
    },
  )
  expect(await notify('open', { body: { callObj: { callUid: 'c' } } })).toEqual(shown)
  leave()
  expect(await notify('open')).toEqual(shown)
})

test('after many messages only the two newest toasts are in sight', async () => {
  const root = {
    $route: { params: {} },
    $toaster: ToasterAPI,
    config: { buildInfo: { appType: 'app' } },
  } as unknown as Root
  for (const [group_uid, body] of ['a1', 'b1', 'c1', 'b2', 'd1', 'e1', 'c2'])
    await toastNotify(root, {
      title: 'Tom',
      body: group_uid! + body,
      data: { type: 'chat-message', group_uid },
    })
  const texts = [...document.querySelectorAll('.toast:not(.toast--leaving) p')].map((p) => p.textContent)
  expect(texts).toEqual(['e1', 'c2'])
})
