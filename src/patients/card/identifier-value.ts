import type { Root } from '@/core/root'
import { linkedMarkup, withoutTags } from '@/threads/text/message-text'

/** Gives a value as plain text. Other systems send some values with HTML tags or as objects. */
export function plainValue(value: unknown): string {
  if (value === null || value === undefined) return ''
  if (typeof value !== 'object') return withoutTags(String(value))
  const parts = Object.entries(value).map(([key, one]) =>
    Array.isArray(value) ? plainValue(one) : `${key}: ${plainValue(one)}`,
  )
  return parts.join(', ')
}

export const valueMarkup = (value: unknown, root: Root): string => linkedMarkup(plainValue(value), root)

/** Gives the URL of another system's button if its scheme is allowed. */
export const buttonAddress = (value: unknown): string | undefined =>
  typeof value === 'string' && /^(https?|mailto|tel|sms):/i.test(value.trim()) ? value.trim() : undefined

/** Part of a patient's data from another system: a line, which can be indented, or a table. */
export interface ValuePart {
  key: string
  markup?: string
  isInner?: boolean
  table?: [key: string, markup: string][]
}

/**
 * Splits the data into lines and tables: a text gives one line, a list one table for each of its objects, and
 * an object one line for each key.
 */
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
