/*
 * Runs lists of messages through the two steps that prepare a thread for display:
 * `createMessageView` gives what a viewer sees of the messages and the tools for them, and
 * `createLineBuilder` joins the results into lines with daybreaks, readers and keys. `draw` turns
 * the outcome into short strings, with `--` for a daybreak and a slash between messages that share
 * a line. It makes a new view and builder for each call, so the tests about reused objects and
 * lasting keys hold on to a builder of their own.
 */
import { reactive } from 'vue'
import { expect, test } from 'vitest'
import type { ChatMessage, ThreadMessage } from '@/core/records/messages'
import { ThreadContent } from '@/core/records/messages'
import type { LineEntry, TextLine } from '../lines/display-line'
import type { Reader } from '../thread'
import type { ThreadFacts } from './display-lines'
import { createLineBuilder } from './display-lines'
import type { Viewer } from './visible-messages'
import { createMessageView } from './visible-messages'

const at = (time: string, day = 17) => new Date(`2026-03-${day}T${time}`).getTime()
const viewer: Viewer = { user_uid: 'me', ttDisabled: {} }

/**
 * Runs on through all tests, so no two messages share an id.
 */
let ids = 0
const message = (
  user_uid: string | null,
  time: number,
  body: ThreadMessage['body'] | string,
  more = {},
): ThreadMessage => ({
  msg_id: ++ids,
  user_uid,
  timestamp: time,
  body: typeof body === 'string' ? { message: body } : body,
  history: [],
  edit_timestamp: null,
  pending: false,
  ...more,
})

/** Gives the thread as text: a string for each line, with its readers in brackets. */
function draw(list: ThreadMessage[], readers: Reader[] = [], facts: ThreadFacts = {}, as = viewer) {
  const entry = ({ message: text, readBy }: LineEntry) =>
    text + (readBy ? `[${Object.keys(readBy).join()}]` : '')
  return createLineBuilder()(createMessageView()(list, as), readers, facts).map(({ line }) =>
    line.type === 'thread-line-daybreak'
      ? '--'
      : `${line.user_uid}: ${[(line as TextLine).body].flat().map(entry).join(' / ')}`,
  )
}

test('messages of one author in a row on one day are one line', () => {
  const film = { message: 'film', attachedMedia: [{ file_uid: 'f' }] }
  const list = [
    message('tom', at('07:48'), 'a'),
    message('tom', at('23:59'), 'b'),
    message('tom', at('00:01', 18), 'c'),
    message('tom', at('00:02', 18), film),
    message('tom', at('00:03', 18), 'd'),
    message('mei', at('00:04', 18), 'e'),
  ]
  // Three things end a line here: midnight between 23:59 and 00:01, the attached file of `film`,
  // and another author. `d` does not join `c` again, because `film` stands between them.
  expect(draw(list)).toEqual(['--', 'tom: a / b', '--', 'tom: c', 'tom: film', 'tom: d', 'mei: e'])
})

test('each reader is listed at the newest message that was there when they looked', () => {
  const list = ['07:00', '08:00', '09:00'].map((time, index) => message('tom', at(time), `m${index}`))
  // A message counts as seen only if the reader looked after its time. Sam looked at 08:00 sharp,
  // so `m1` is still unseen and the mark stays at `m0`; one millisecond more brings Mei to `m1`.
  // The last reader looked before `m0` and is listed nowhere.
  const readers = [
    { user_uid: 'sam', last_read: at('08:00') },
    { user_uid: 'mei', last_read: at('08:00') + 1 },
    { user_uid: 'amy', last_read: at('12:00') },
    { user_uid: 'old', last_read: at('06:00') },
  ]
  expect(draw(list, readers)).toEqual(['--', 'tom: m0[sam] / m1[mei] / m2[amy]'])
})

test('a message that was not sent has no readers', () => {
  const list = [message('tom', at('08:00'), 'm0'), message('me', at('08:01'), 'lost', { pending: true })]
  // This is later than the time of `lost`, so only the pending state keeps Sam at `m0`.
  const readers = [{ user_uid: 'sam', last_read: at('12:00') }]
  expect(draw(list, readers)).toEqual(['--', 'tom: m0[sam]', 'me: lost'])
})

test('a new message or read mark leaves all other lines the same objects', () => {
  const view = createMessageView()
  const build = createLineBuilder()
  const list = reactive(
    ['tom', 'mei', 'tom'].map((user, index) => message(user, at(`08:0${index}`), `m${index}`)),
  )
  const lines = (readers: Reader[]) => build(view(list, viewer), readers, {}).map(({ line }) => line)
  const before = lines([{ user_uid: 'sam', last_read: at('08:01') }])
  list.push(message('mei', at('09:00'), 'new'))
  const after = lines([{ user_uid: 'sam', last_read: at('08:02') }])
  // Sam's mark moves from `m0` to `m1`, so these two lines are made anew. The daybreak and `m2`
  // stay, and the last `false` is the added line, which has no counterpart in `before`.
  expect(after.map((line, index) => line === before[index])).toEqual([true, false, false, true, false])
  // The message is changed in place, so a line that was reused until now must still notice the
  // edit.
  Object.assign(list[2]!, { body: { message: 'corrected' }, history: [{}] })
  expect((lines([])[3] as TextLine).body[0]).toMatchObject({ message: 'corrected', edited: true })
})

test('each line has a key of its own', () => {
  const list = [
    message('tom', at('23:00', 16), 'a', { key: 7 }),
    message('mei', at('23:00', 16), 'b', { key: 7 }),
    message('tom', at('08:00'), 'c'),
    message('me', at('23:01', 16), 'not sent', { pending: true }),
  ]
  const keys = createLineBuilder()(createMessageView()(list, viewer), [], {}).map(({ key }) => key)
  // Four messages and three daybreaks: the pending message goes back to the 16th, so that day
  // opens twice, and neither the day nor the repeated `key: 7` is unique by itself.
  expect(keys).toHaveLength(7)
  expect(new Set(keys).size).toBe(7)
})

test('a line keeps its key when older messages are added at its start', () => {
  const build = createLineBuilder()
  const list = ['07:00', '08:00', '09:00'].map((time) => message('tom', at(time), time))
  const key = (messages: ThreadMessage[]) => build(createMessageView()(messages, viewer), [], {})[1]!.key
  // `build` gets the short list first. The line then starts at 07:00 instead of 09:00, so its key
  // cannot simply come from its first message; with a changed key, Vue would create the element
  // anew.
  expect(key(list.slice(2))).toBe(key(list))
  expect(key(list.slice(1))).toBe(key(list))
})

test('only the newest thumbs-up is animated', () => {
  const thumb = '{emoji:thumbs-up}'
  const list = [message('tom', at('08:00'), thumb), message('mei', at('08:01'), thumb)]
  expect(draw(list)).toEqual(['--', `tom: ${thumb}`, 'mei: {emoji:thumbs-up:animated}'])
})

// With the log, the daybreak above it goes as well, since that day has no other line.
test.each([
  ['a log goes', { type: 'TEAM_LOG', message: 'created' }, ['--', 'mei: hi']],
  ['a word stays', { message: 'welcome' }, ['--', 'tom: welcome', '--', 'mei: hi']],
])('the opening message of a team: %s when members write on another day', (_, opening, lines) => {
  const list = [message('tom', at('08:00', 16), opening), message('mei', at('08:00'), 'hi')]
  expect(draw(list, [], { openingMsgId: list[0]!.msg_id })).toEqual(lines)
})

test('messages of two teams are not joined in one line', () => {
  const say = (fromTeam: string) => ({ type: 'MESSAGE_FROM_TEAM', message: fromTeam, fromTeam })
  // The author is null in all three, so only `fromTeam` can separate the teams.
  const list = ['icu', 'icu', 'ward'].map((team) => message(null, at('08:00'), say(team)))
  expect(draw(list)).toEqual(['--', 'null: icu / icu', 'null: ward'])
})

test('guests do not see the internal messages of the team', () => {
  // Only the closing note of another member is hidden; the guest's own, the creator's and a
  // message of an unknown type stay.
  const list = [
    message('tom', at('08:00'), { type: 'CASE_CLOSING_NOTE', message: 'secret' }),
    message('me', at('08:00'), { type: 'CASE_CLOSING_NOTE', message: 'own' }),
    message('tom', at('08:01'), 'hello'),
    message('mei', at('08:02'), { type: 'CASE_CREATOR_CLOSING_NOTE', message: 'thanks' }),
    message('tom', at('08:03'), { type: 'A_NEW_KIND', message: 'news' }),
  ]
  const seen = ['--', 'me: own', 'tom: hello', 'mei: thanks', 'tom: news']
  expect(draw(list, [], {}, { ...viewer, is_guest: true })).toEqual(seen)
})

/**
 * Has a history, yet a patient gets no tool for it, not even that one. The message itself stays in
 * the view.
 */
const creatorsNote = message('tom', 1, { type: 'CASE_CREATOR_CLOSING_NOTE', message: 'a' }, { history: [{}] })

test.each<[string, ThreadMessage, string, Partial<Viewer>?]>([
  ['own text', message('me', 1, 'a'), 'delete edit reply'],
  ['own text, edited', message('me', 1, 'a', { history: [{}] }), 'delete edit history reply'],
  ['own text, deleted', message('me', 1, '', { history: [{}] }), 'history'],
  ['own thumbs-up', message('me', 1, '{emoji:thumbs-up}'), 'delete reply'],
  ['on its way', message('me', 1, 'a', { pending: true }), 'pending reply'],
  ["a colleague's", message('tom', 1, 'a'), 'reply'],
  ['a log', message('me', 1, { type: 'TEAM_LOG', message: 'x' }), ''],
  ['a closing note that patients may not read', creatorsNote, '', { is_patient: true }],
])('the tools of a message: %s', (_name, one, tools, more = {}) => {
  const [visible] = createMessageView()([one], { ...viewer, ...more })
  expect(Object.keys(visible!.options).sort().join(' ')).toBe(tools)
})

test('a message without valid content is marked as unreadable, and valid parts of others are shown', () => {
  const nonsense = [
    null,
    'text',
    { message: 5 },
    { attachedMedia: [null] },
    { attachedMedia: 'x' },
    { logs: {} },
  ]
  const bodies = [...nonsense, { message: 'K 5.9', attachedMedia: [null, { file_uid: 'f', name: 5 }] }]
  const list: ChatMessage[] = []
  // The broken bodies go in through `more`, which is loosely typed and overrides the empty body.
  for (const body of bodies) ThreadContent(list).upsert(message('tom', at('08:00'), {}, { body }))
  const entries = createMessageView()(list, viewer).map(({ entry }) => entry)
  expect(entries.map(({ unreadable }) => unreadable)).toEqual([...nonsense.map(() => true), false])
  // The null file is dropped and the name that is no string becomes undefined, while the rest of
  // the body is kept.
  expect(entries.at(-1)).toMatchObject({
    message: 'K 5.9',
    attachedMedia: [{ file_uid: 'f', name: undefined }],
  })
})
