import type { Root } from '@/core/root'
import { linkedMarkup, withoutTags } from '@/threads/text/message-text'

/** A value as people read it. Other systems send some of them with tags, and some in parts. */
export function plainValue(value: unknown): string {
  if (value === null || value === undefined) return ''
  if (typeof value !== 'object') return withoutTags(String(value))
  const parts = Object.entries(value).map(([key, one]) =>
    Array.isArray(value) ? plainValue(one) : `${key}: ${plainValue(one)}`,
  )
  return parts.join(', ')
}

export const valueMarkup = (value: unknown, root: Root): string => linkedMarkup(plainValue(value), root)

/** Where a button of another system leads, if it is a place for people. */
export const buttonAddress = (value: unknown): string | undefined =>
  typeof value === 'string' && /^(https?|mailto|tel|sms):/i.test(value.trim()) ? value.trim() : undefined

/** What another system tells about a patient: a line, of which some stand below the line before, or a table. */
export interface ValuePart {
  key: string
  markup?: string
  isInner?: boolean
  table?: [key: string, markup: string][]
}

/** A text is one line; a list has a table for each element that has parts, a map one line for each key. */
export function valueParts(value: Record<string, unknown> | null, root: Root): ValuePart[] {
  const entries = (of: object) =>
    Object.entries(of).map(([key, one]) => [key, valueMarkup(one, root)] as [string, string])
  const element = (one: unknown): ValuePart =>
    one && typeof one === 'object'
      ? { key: '', table: entries(one) }
      : { key: '', markup: valueMarkup(one, root), isInner: true }

  return Object.entries(value ?? {}).flatMap(([name, one]): ValuePart[] => {
    if (!one || typeof one !== 'object') {
      const markup = valueMarkup(one, root)
      return [{ key: markup && name ? `${name} :` : name, markup }]
    }
    const inner = Array.isArray(one)
      ? one.map(element)
      : entries(one).map(([key, markup]) => ({ key: markup ? `${key} :` : key, markup, isInner: true }))
    return [{ key: inner.length ? `${name} :` : name }, ...inner]
  })
}
