import { isPlainObj } from '../list'
import type { MessageBody } from './messages'

/** Gives the valid part of a value: the value itself if all of it is valid, undefined if nothing is. */
type Tidy = (value: unknown) => unknown

const text: Tidy = (value) => (typeof value === 'string' ? value : undefined)

const listOf =
  (item: Tidy): Tidy =>
  (value) => {
    if (!Array.isArray(value)) return undefined
    const good = value.map(item).filter((one) => one !== undefined)
    return good.length === value.length && good.every((one, index) => one === value[index]) ? value : good
  }

const record =
  (fields: Record<string, Tidy> = {}): Tidy =>
  (value) => {
    if (!isPlainObj(value)) return undefined
    const bad = Object.entries(fields).filter(([name, tidy]) => {
      const field = value[name]
      return field !== undefined && field !== null && tidy(field) !== field
    })
    return bad.length
      ? { ...value, ...Object.fromEntries(bad.map(([name, tidy]) => [name, tidy(value[name])])) }
      : value
  }

const texts = listOf(text)
const file = record({ file_uid: text, bucket: text, name: text, mime: text, note: text, meta: record() })
const parts = {
  message: text,
  subtext: text,
  type: text,
  fromTeam: text,
  case_key: text,
  case: record(),
  meta: record(),
  logs: texts,
  attachedMedia: listOf(file),
  attachedPatient: (value: unknown) => text(value) ?? texts(value),
  callObj: record({ attended: texts, members: listOf(record()) }),
} satisfies Partial<Record<keyof MessageBody, Tidy>>
const body = record({ ...parts, quoteMsgObj: record({ body: record(parts) }) })

/** Removes invalid parts from a message body, because a sender can send anything. */
export const tidyBody = (given: unknown): MessageBody => (body(given) ?? {}) as MessageBody
