import type { Root } from '@/core/root'
import { linkedMarkup, withoutTags } from '@/threads/text/message-text'

const isPlain = (value: unknown): value is string | number =>
  typeof value === 'string' || typeof value === 'number'

/** A value as people read it. Other systems send some of them with tags. */
export const plainValue = (value: unknown): string => (isPlain(value) ? withoutTags(String(value)) : '')

export const valueMarkup = (value: unknown, root: Root): string => linkedMarkup(plainValue(value), root)

/** Where a button of another system leads, if it is a place for people. */
export const buttonAddress = (value: unknown): string | undefined =>
  typeof value === 'string' && /^(https?|mailto|tel|sms):/i.test(value.trim()) ? value.trim() : undefined

/** One line of what another system tells about a patient; `depth` 1 stands below the line before. */
export interface ValueLine {
  key: string
  markup: string
  depth: 0 | 1
}

/** The lines of a nested value: a text is one line, a list a table for each element, a map one line for each key. */
export function valueLines(value: Record<string, unknown>, root: Root): ValueLine[] {
  const line = (key: string, one: unknown, depth: 0 | 1): ValueLine => ({
    key,
    markup: valueMarkup(typeof one === 'boolean' ? String(one) : one, root),
    depth,
  })
  const inner = (one: unknown) =>
    one && typeof one === 'object' ? Object.entries(one).map(([key, each]) => line(key, each, 1)) : []
  return Object.entries(value ?? {}).flatMap(([key, one]) => {
    if (!one || typeof one !== 'object') return line(key, one, 0)
    return [line(key, '', 0), ...(Array.isArray(one) ? one.flatMap(inner) : inner(one))]
  })
}
