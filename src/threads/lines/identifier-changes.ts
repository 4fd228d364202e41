import type { IdentifierValue } from '@/core/records/identifiers'
import { joinNames } from '@/core/records/people'

/** A change to a detail that a case asks for. */
export interface IdentifierChange {
  /** Unique among the changes of one message. */
  label: string
  value?: IdentifierValue | number
  /** "text", "date", "phone", "select" or "name"; a colon and a custom name may follow. */
  type?: string
  prev?: IdentifierValue | number
  prevType?: string
}

export interface IdentifierChanges {
  new?: IdentifierChange[]
  modified?: IdentifierChange[]
  removed?: IdentifierChange[]
}

/** Gives the text of a value that has several parts. */
export function normaliseIdentifierObj(value: object, type?: string): string {
  const { code, number, first_name, last_name } = value as Record<string, string | undefined>
  const kind = type ?? (code && number ? 'phone' : '')
  if (kind.startsWith('phone')) return number ?? ''
  return kind.startsWith('name') ? joinNames(first_name, last_name) : '[object]'
}

const textOf = (value: IdentifierChange['value'], type?: string) =>
  value && typeof value === 'object' ? normaliseIdentifierObj(value, type) : value

export const normaliseIdentifierValues = (changes: IdentifierChange[] = []) =>
  changes.map((change) => ({
    ...change,
    value: textOf(change.value, change.type),
    prev: textOf(change.prev, change.prevType),
  }))
