import { caseKeyOf, createdText } from '../lines/created-case'
import type { DisplayLine, LineEntry, ReadBy, SingleLine, TextLine } from '../lines/display-line'
import type { Reader } from '../thread'
import type { VisibleMessage } from './visible-messages'

export interface ThreadFacts {
  isSolo?: boolean
  /** The first message of a team. */
  openingMsgId?: number | null
  /** New cases are in the work list, and in the thread only as a log. */
  casesAsLogs?: boolean
}

export type KeyedLine = { key: string; line: DisplayLine }

/** Groups lines by day. Each day begins with its date. */
export function byDay(lines: KeyedLine[]): KeyedLine[][] {
  const days: KeyedLine[][] = []
  for (const keyed of lines) {
    if (keyed.line.type === 'thread-line-daybreak' || !days.length) days.push([])
    days.at(-1)!.push(keyed)
  }
  return days
}

const sameParts = (a: object, b: object) => {
  const [left, right] = [Object.entries(a), Object.entries(b)]
  return left.length === right.length && left.every(([field, value]) => value === (b as never)[field])
}

const isSameList = (a: unknown[], b: unknown[]) =>
  a.length === b.length && a.every((item, i) => item === b[i])

const isText = (type: DisplayLine['type']): type is TextLine['type'] =>
  type === 'thread-line-text' || type === 'thread-line-log'

/** Lists each reader at the newest message that was there when they last looked. */
function readersByMessage(messages: VisibleMessage[], readers: Reader[]): Map<number, ReadBy> {
  const waiting = [...readers].sort((a, b) => b.last_read - a.last_read)
  const places = new Map<number, ReadBy>()
  for (let i = messages.length - 1; i >= 0 && waiting.length; i--) {
    const { msg_id, message } = messages[i]!
    // A message that was not delivered has no readers.
    if (message.pending) continue
    const count = waiting.findIndex(({ last_read }) => last_read <= message.timestamp)
    const here = waiting.splice(0, count < 0 ? waiting.length : count)
    if (here.length)
      places.set(msg_id, Object.fromEntries(here.map((reader) => [reader.user_uid, reader.last_read])))
  }
  return places
}

/** Folds messages into lines. Lines and entries that have not changed stay the same objects. */
export function createLineBuilder() {
  let lines = new Map<string, DisplayLine>()
  const entries = new WeakMap<VisibleMessage, LineEntry>()

  function entryOf(
    visible: VisibleMessage,
    readBy: ReadBy | undefined,
    changes?: Partial<LineEntry>,
  ): LineEntry {
    if (!readBy && !changes) return visible.entry
    const known = entries.get(visible)
    const entry = { ...visible.entry, ...changes, ...(readBy && { readBy }) }
    if (known?.readBy && readBy && sameParts(known.readBy, readBy)) entry.readBy = known.readBy
    if (known && sameParts(known, entry)) return known
    entries.set(visible, entry)
    return entry
  }

  return (messages: VisibleMessage[], readers: Reader[], facts: ThreadFacts): KeyedLine[] => {
    const places = readersByMessage(messages, readers)
    const built: { key: string; line: DisplayLine; last?: VisibleMessage }[] = []

    messages.forEach((visible, index) => {
      const { message, msg_id, day } = visible
      const { user_uid, timestamp, body } = message
      const asLog = facts.casesAsLogs && visible.type === 'thread-line-case'
      const type = asLog ? 'thread-line-log' : visible.type
      const isLast = index === messages.length - 1
      const changes = asLog
        ? { message: createdText(user_uid, caseKeyOf(body)), type: undefined }
        : isLast && !message.pending && body.message === '{emoji:thumbs-up}'
          ? { message: '{emoji:thumbs-up:animated}' }
          : undefined
      const entry = entryOf(visible, places.get(msg_id), changes)

      const before = built.at(-1)
      if (
        before?.last &&
        isText(type) &&
        before.line.type === type &&
        before.last.day === day &&
        before.last.message.user_uid === user_uid &&
        before.last.message.body.fromTeam === body.fromTeam
      ) {
        const line = before.line as TextLine
        line.body.push(entry)
        line.sectionMsgIds.push(msg_id)
        before.last = visible
        // Older messages may have been added before this one. The line keeps its key, and with it the scroll
        // position and an open editor.
        const key = lines.has(before.key) ? before.key : `${type}:${visible.key}`
        if (lines.has(key)) before.key = key
        return
      }
      if (before?.last?.day !== day) {
        // The log entry about the creation of a team is left out once members have written.
        const isOpening = before?.last?.msg_id === facts.openingMsgId
        if (isOpening && before?.line.type === 'thread-line-log') built.length = 0
        built.push({ key: `day:${day}`, line: { type: 'thread-line-daybreak', timestamp } })
      }
      const line = {
        type,
        msg_id,
        user_uid,
        timestamp,
        group_uid: (message as { group_uid?: string }).group_uid,
        team_uid: (message as { team_uid?: string }).team_uid,
        isSolo: facts.isSolo,
        sectionMsgIds: [msg_id],
        body: isText(type) ? [entry] : entry,
      } as TextLine | SingleLine
      built.push({ key: `${type}:${visible.key}`, line, last: visible })
    })

    const lastPatient = built.findLast(({ line }) => line.type === 'thread-line-patient')
    if (lastPatient) (lastPatient.line as SingleLine).lastPatient = true

    const next = new Map<string, DisplayLine>()
    const keyed = built.map(({ key: wanted, line }) => {
      // Two users may send in the same millisecond, and an unsent message of yesterday comes after today's.
      let key = wanted
      while (next.has(key)) key += '+'
      const known = lines.get(key)
      const shown = known && isSameLine(known, line) ? known : line
      next.set(key, shown)
      return { key, line: shown }
    })
    lines = next
    return keyed
  }
}

/** Compares entries by identity, because a changed entry is a new object. */
function isSameLine(a: DisplayLine, b: DisplayLine): boolean {
  if (a.type === 'thread-line-daybreak' || b.type === 'thread-line-daybreak') return a.type === b.type
  const isSameBody =
    Array.isArray(a.body) && Array.isArray(b.body) ? isSameList(a.body, b.body) : a.body === b.body
  return isSameBody && a.timestamp === b.timestamp && a.isSolo === b.isSolo && a.lastPatient === b.lastPatient
}
