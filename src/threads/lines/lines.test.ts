import type { Component } from 'vue'
import { nextTick } from 'vue'
import { expect, test, vi } from 'vitest'
import { useActiveEnabledActions } from '@/core/active-actions'
import type { ThreadMessage } from '@/core/records/messages'
import { mount } from '@/shared/test-mount'
import type { DisplayLine, LineEntry, LineTools } from './display-line'
import { lineToolsKey } from './display-line'
import { normaliseIdentifierValues } from './identifier-changes'
import { lineComponents } from './registry'
import ThreadLineReadBy from './ThreadLineReadBy.vue'

vi.stubGlobal('fetch', async () => new Response(null, { status: 404 }))

const people: Record<string, object> = {
  amelia: { user_uid: 'amelia', first_name: 'Amelia', fullName: 'Amelia Forde' },
  tom: { user_uid: 'tom', first_name: 'Tom', fullName: 'Tom Aldridge' },
}
const note = { user_uid: 'tom', body: { type: 'CASE_CLOSING_NOTE', message: 'Possible neglect' } }

function draw<P extends object>(component: Component, given: P, members: object = {}) {
  const tools: LineTools = {
    thread: { known: () => note as ThreadMessage },
    ttStore: { replyMsgObj: null, toggledMsgDates: [] },
    ttButtonHTML: () => '',
    ttToggleMsgDate: () => {},
    ttDiscard: () => {},
    ttHighlightMsgItem: () => {},
  }
  const screen = { provide: { [lineToolsKey as symbol]: tools } }
  const world = {
    userObj: { user_uid: 'amelia' },
    userSettings: {},
    hideChatLogs: false,
    knownUser: (uid: string) => people[uid] ?? {},
    ...members,
  }
  const mounted = mount(component, given, world, undefined, [screen])
  return { ...mounted, text: () => mounted.element.textContent!.replace(/\s+/g, ' ').trim() }
}

const time = new Date(2026, 2, 17, 7, 48).getTime()
const entry = (msg_id: number, message: string, more: Partial<LineEntry> = {}): LineEntry => ({
  msg_id,
  message,
  timestamp: time + msg_id * 60_000,
  ...more,
})

function drawLine(type: DisplayLine['type'], body: LineEntry | LineEntry[], more: object = {}, members = {}) {
  const msg = { type, msg_id: 1, user_uid: 'tom', group_uid: 'ward', timestamp: time, body, ...more }
  return draw(lineComponents[type], { msg, onResend: (..._message: unknown[]) => {} }, members)
}

test('screen readers get the author of each message, except in private notes', () => {
  const body = [entry(1, 'Morning'), entry(2, 'Bed 9 goes home')]
  expect(drawLine('thread-line-text', body).text()).toMatch(
    /^Tom Aldridge ?7:49 AM ?Morning ?7:50 AM ?Tom Aldridge ?Bed 9 goes home$/,
  )
  expect(drawLine('thread-line-text', body, { isSolo: true }).text()).not.toContain('Tom')
})

test('a failed message can be sent again with its stored text', async () => {
  const { element, text, props } = drawLine('thread-line-text', [entry(7, ' 5 mg ', { pending: true })])
  const sent: unknown[] = []
  props.onResend = (...message) => void sent.push(message)
  expect(element.querySelector('.icon-spinner')).not.toBeNull()
  useActiveEnabledActions().enable('resend:ward:7')
  await nextTick()
  expect(text()).toContain('Failed, Resend')
  element.querySelector<HTMLElement>('[data-qe-new="action:resend"]')!.click()
  expect(sent).toEqual([[' 5 mg ', { resendMsgId: 7 }]])
})

const [teamsNote, creatorsNote] = ['CASE_CLOSING_NOTE', 'CASE_CREATOR_CLOSING_NOTE']

test.each([
  ['a patient', { user_uid: 'harold', is_guest: true, is_patient: true }, teamsNote, false],
  ['a patient', { user_uid: 'harold', is_guest: true, is_patient: true }, creatorsNote, false],
  ['a guest', { user_uid: 'guest', is_guest: true }, teamsNote, false],
  ['a guest', { user_uid: 'guest', is_guest: true }, creatorsNote, true],
  ['a colleague', { user_uid: 'amelia' }, teamsNote, true],
  ['its author', { user_uid: 'tom', is_patient: true }, creatorsNote, true],
])('whether %s %o sees a %s, in its own line and in a reply', (_, userObj, type, isShown) => {
  const quoteMsgObj = { ...note, body: { ...note.body, type } }
  const reply = [entry(2, 'Thanks', { isReply: 1, quoteMsgObj })]
  const own = drawLine('thread-line-case-closing', entry(1, 'neglect', quoteMsgObj.body), {}, { userObj })
  expect(own.text().includes('neglect')).toBe(isShown)
  const quote = drawLine('thread-line-text', reply, { user_uid: 'amelia' }, { userObj })
  expect(quote.text().includes('neglect')).toBe(isShown)
})

const inRespiratoryChat = { path: '/teams/resp/chat', name: 'Team-Chat', params: { team_uid: 'resp' } }
const inWard = { path: '/messages/ward', name: 'Messages-View', params: { group_uid: 'ward' } }
const openCard = /^Tom Aldridge 7:48 AM ?Bed 3 ?Can he stay\?$/

const teamPage = '/teams/resp/case/42'
const ownCase = { team_uid: 'icu', user_uid: 'amelia', group_uid: 'g' }

test.each([
  ['a conversation', inWard, {}, openCard, teamPage],
  ['a conversation with its creator', inWard, ownCase, openCard, '/cases/g'],
  ['a conversation, without access to it', inWard, { _loadState: 'NOT_FOUND' }, /Case not available$/, null],
  [
    'the chat of its team',
    inRespiratoryChat,
    {},
    /Case #RESP0042 7:48 AM.*Bed 3.*UNCLAIMED.*VIEW$/,
    teamPage,
  ],
  ['the chat, once claimed', inRespiratoryChat, { claimed_by: 'tom' }, /^CLAIMED.*Case #RESP0042$/, teamPage],
  ['the chat of a team that lost it', inRespiratoryChat, { teams_with_access: ['icu'] }, /^Removed/, null],
  ['its own page', { path: '/cases/g', name: 'Case-View', params: { group_uid: 'g' } }, {}, openCard, null],
])('a case in %s', (_, $route, changes, shown, opened) => {
  const record = {
    team_uid: 'resp',
    case_id: 42,
    case_key: 'resp:42',
    subject: 'Bed 3',
    message: ' Can he stay? ',
    priority: 'NORMAL',
    state: 'OPEN',
    labels: [],
    teams_with_access: ['resp'],
    ...changes,
  }
  const $router = { push: vi.fn() }
  const knownTeam = () => ({ team_uid: 'resp', case_prefix: 'RESP', myLevel: 'MEMBER' })
  const members = { $route, $router, knownCase: () => record, knownTeam, myTeams: [{ team_uid: 'resp' }] }
  const { element, text } = drawLine('thread-line-case', entry(1, '', { case_key: 'resp:42' }), {}, members)
  expect(text().replace(/^.*Case created ?/, '')).toMatch(shown)
  element.querySelector<HTMLElement>('[data-qe-new^="action:view"]')!.click()
  expect($router.push.mock.calls).toEqual(opened ? [[opened]] : [])
})

/** Removes blanks, because those between elements depend on the layout. */
const bare = (text: string) => text.replaceAll(' ', '')

const harold = { patient_uid: 'harold', _name: 'Harold Finchley', gender: 'Male', dob: '1951-08-09' }
const patients: Record<string, object> = {
  harold,
  iris: { patient_uid: 'iris', _name: 'Iris Vane', dob: '1940-01-02' },
  gone: { patient_uid: 'gone', _loadState: 'NOT_FOUND' },
}

test.each<[string, string | string[], object, string]>([
  [
    'the latest share',
    'harold',
    { lastPatient: true },
    'Harold Finchley Patient Card Male born Aug 09 1951 VIEW',
  ],
  [
    'one whose gender is not known',
    ['iris'],
    { lastPatient: true },
    'Iris Vane Patient Card Born Jan 02 1940 VIEW',
  ],
  ['an earlier share', 'harold', {}, 'Harold Finchley Shared'],
  ['several patients', ['harold', 'iris'], { lastPatient: true }, 'Harold Finchley Iris Vane Shared'],
  ['one that the viewer may not see', ['gone'], { lastPatient: true }, 'Card not available Shared'],
])('a shared patient, %s', (_, attachedPatient, more, shown) => {
  const body = entry(1, 'Shared', { attachedPatient })
  const knownPatient = (uid: string) => patients[uid]
  const { text } = drawLine('thread-line-patient', body, more, {
    knownPatient,
    marksOfNamesakes: new Map(),
  })
  expect(bare(text())).toBe(bare(`Tom Aldridge 7:49 AM ${shown}`))
})

test.each([
  [inWard, '/patients/harold'],
  [inRespiratoryChat, '/teams/resp/patient/harold'],
])('a shared patient opens in the section of the current screen: %o', ($route, path) => {
  const $router = { push: vi.fn() }
  const members = { $route, $router, knownPatient: () => harold, marksOfNamesakes: new Map() }
  const { element } = drawLine(
    'thread-line-patient',
    entry(1, '', { attachedPatient: 'harold' }),
    {},
    members,
  )
  element.querySelector<HTMLElement>('.stub > button')!.click()
  expect($router.push).toHaveBeenCalledWith(path)
})

const announced = { callUid: 'call', initTime: time, attended: ['tom'], members: [] }
const runningCall = (state: string, initTime = time) => ({
  ...announced,
  initTime,
  members: [{ user_uid: 'tom', state: 'INCALL' }],
  me: { user_uid: 'amelia', state },
})

test.each<[string, object, object | undefined, boolean, string]>([
  ['runs without the viewer', {}, runningCall('LEFT'), false, 'Join Call'],
  ['is held by this page', {}, runningCall('INCALL'), true, 'Show Call'],
  ['is held by another page', {}, runningCall('INCALL'), false, 'Rejoin Call'],
  ['ended', { endTime: time + 725_000 }, undefined, false, 'Call Ended (00:12:05)'],
  ['ended at an unknown time', {}, undefined, false, 'Call Ended'],
  ['ended before another one', {}, runningCall('INCALL', time + 1), true, 'Call Ended'],
])('a call that %s', (_, more, call, startedCall, shown) => {
  vi.stubGlobal('callLink', { startedCall })
  const members = { rtcCalls: call ? [call] : [], currentCall: call }
  const { text } = drawLine(
    'thread-line-call',
    entry(1, '', { callObj: { ...announced, ...more } }),
    {},
    members,
  )
  expect(bare(text())).toBe(bare(`Tom Aldridge 7:49 AM Tom has started a call Tom ${shown}`))
})

test('further readers are hidden behind a count until the user presses it', async () => {
  const readBy = Object.fromEntries([...'abcdefg'].map((uid) => [uid, time]))
  const { element, text } = draw(ThreadLineReadBy, { readBy })
  expect(text()).toBe('+2 more')
  element.querySelector<HTMLElement>('.read-by > button')!.click()
  await nextTick()
  expect(element.querySelectorAll('.avatar-thumbnail')).toHaveLength(7)
})

test('team logs can be hidden', () => {
  const logs = [entry(1, '', { message: undefined, type: 'TEAM_LOG', logs: ['Case claimed', 'Case closed'] })]
  expect(drawLine('thread-line-log', logs).text()).toContain('Case claimedCase closed')
  expect(drawLine('thread-line-log', logs, {}, { hideChatLogs: true }).text()).toBe('')
})

test.each([
  ['Amelia Forde prescribed 80 mg', 'Tom Aldridge: Amelia Forde prescribed 80 mg'],
  ['{user_uid:tom} joined', 'Tom Aldridge joined'],
  ['{user_uid:tom} joined<br>\n```Amelia left```', 'Tom Aldridge joined Amelia left'],
  ['{user_uid:tom}\u3164\u2800\u3164Amelia left', 'Tom Aldridge Amelia left'],
])('a log with user input stays one line and names its author: %s', (log, shown) => {
  const entries = [entry(1, '', { message: undefined, logs: [log] }), entry(2, log, { logs: [] })]
  const { element } = drawLine('thread-line-log', entries)
  const lines = [...element.querySelectorAll('.msg-log')]
  expect(lines.map(({ textContent }) => textContent)).toEqual([shown, shown])
})

test.each([
  [{ code: 'AU', number: '0491' }, undefined, '0491'],
  [{ code: 'AU', number: '0491' }, 'phone:work', '0491'],
  [{ first_name: 'Ada', last_name: '' }, 'name', 'Ada'],
  [{ first_name: 'Ada', last_name: '' }, 'text', '[object]'],
  ['7B', 'text', '7B'],
])('an identifier %j of type %s reads %s', (value, type, text) => {
  expect(normaliseIdentifierValues([{ label: 'x', value, type }])[0]!.value).toBe(text)
})
