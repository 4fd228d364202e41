import { readCompactDate } from '@/core/dates'
import type { Identifier, IdentifierValue } from '@/core/records/identifiers'
import { isInRange, readDateRange } from '../forms/fields/date-range'
import { DATE_INCOMPLETE_VALUE, identifierBase } from './identifiers'
import type { zoziParsePhoneNumber } from '../forms/fields/phone-number'

const partsOf = (value?: IdentifierValue) =>
  value as Record<string, string | null | undefined> | null | undefined
const isBlank = (text: unknown) => !String(text ?? '').trim()

/** Whether something is missing that a required identifier needs. */
export function isValueMissing({ type, value }: Pick<Identifier, 'type' | 'value'>): boolean {
  const base = identifierBase(type)
  if (base === 'phone') return isBlank(partsOf(value)?.code) || isBlank(partsOf(value)?.number)
  if (base === 'name') return isBlank(partsOf(value)?.first_name) || isBlank(partsOf(value)?.last_name)
  return isBlank(value)
}

const patterns = new Map<string, RegExp>()
const anything = /(?:)/

/**
 * One repetition at most, from the beginning on, that is not repeated by its number or name: such a pattern takes no
 * longer than its text.
 */
const isQuick = (pattern: string) => /^\^(?!.*\\[1-9k])[^|*+?{]*(?:[*+?{][^|*+?{]*)?$/.test(pattern)

/** A pattern that is none lets everything pass. */
function fitsPattern(text: string, pattern: string, { fitsSlowly }: ValueChecks): boolean {
  let compiled = patterns.get(pattern)
  if (!compiled) {
    try {
      compiled = new RegExp(pattern)
    } catch {
      console.warn('Invalid pattern RegExp string, we have to let the validation pass')
      compiled = anything
    }
    patterns.set(pattern, compiled)
  }
  if (isQuick(pattern) || compiled === anything) return compiled.test(text)
  return fitsSlowly?.(pattern, text) ?? true
}

/** What is wrong with a date as date fields give it in their compact form. */
function dateError({ value, adv }: Pick<Identifier, 'value' | 'adv'>): string | undefined {
  if (value === DATE_INCOMPLETE_VALUE) return 'Incomplete Date'
  const date = typeof value === 'string' && (readCompactDate(value) || value)
  const range = readDateRange(adv?.range, adv?.rangeType)
  return date && range && !isInRange(date, range) ? range.message : undefined
}

function textError({ value, adv = {} }: Identifier, checks: ValueChecks): string | undefined {
  if (typeof value !== 'string' || !value) return undefined
  const { pattern, validationDesc, minlength } = adv
  if (pattern && !fitsPattern(value, pattern, checks)) return validationDesc || 'Invalid'
  if (minlength && value.length < minlength)
    return validationDesc || `Must be ${minlength} or more characters`
  return undefined
}

export interface ValueChecks {
  /** For patterns that could hold up the page. */
  fitsSlowly?: (pattern: string, text: string) => boolean
  /** For phone numbers. Missing until it is loaded; numbers pass until then. */
  parse?: typeof zoziParsePhoneNumber
  /** How the region calls a mobile phone, where one is asked for. */
  mobile?: string
  /** A number of another country is none of the chosen one, however it is written. */
  keepsToCountry?: boolean
}

/** What the server has against an identifier. */
export interface RefusedIdentifier {
  uid?: string
  message?: string
}

/** The same from a refusal: several requests name the identifiers, each in a place of its own. */
export function refusedIdentifiers(reply: unknown): RefusedIdentifier[] {
  const { errors, body } = (reply ?? {}) as { errors?: unknown; body?: { errors?: unknown } }
  const given = errors ?? body?.errors ?? reply
  const list = (given as { idsErrors?: unknown } | undefined)?.idsErrors ?? given
  return Array.isArray(list) ? list : []
}

function phoneError(
  { value }: Identifier,
  { parse, mobile, keepsToCountry }: ValueChecks,
): string | undefined {
  const { code, number } = partsOf(value) ?? {}
  if (!code) return 'Country Code required'
  if (!number || !parse) return undefined
  const parsed = parse(number, code)
  if (keepsToCountry ? parsed?.isValidCountry : parsed?.isValid(true)) return undefined
  return `${number} is not a valid ${[code, mobile].filter(Boolean).join(' ')} phone number.`
}

/** What keeps an identifier from being saved. */
export function identifierError(identifier: Identifier, checks: ValueChecks): string | undefined {
  const base = identifierBase(identifier.type)
  const error =
    base === 'phone'
      ? phoneError(identifier, checks)
      : base === 'date'
        ? dateError(identifier)
        : textError(identifier, checks)
  return error ?? (identifier.required && isValueMissing(identifier) ? 'Required' : undefined)
}
