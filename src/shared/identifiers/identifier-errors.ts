import { readCompactDate } from '@/core/dates'
import type { Identifier, IdentifierValue } from '@/core/records/identifiers'
import { isInRange, readDateRange } from '../forms/fields/date-range'
import { DATE_INCOMPLETE_VALUE, identifierBase } from './identifiers'
import type { zoziParsePhoneNumber } from '../forms/fields/phone-number'

const partsOf = (value?: IdentifierValue) =>
  value as Record<string, string | null | undefined> | null | undefined
const isBlank = (text: unknown) => !String(text ?? '').trim()

/** Whether the value, or a part of it that a required identifier needs, is missing. */
export function isValueMissing({ type, value }: Pick<Identifier, 'type' | 'value'>): boolean {
  const base = identifierBase(type)
  if (base === 'phone') return isBlank(partsOf(value)?.code) || isBlank(partsOf(value)?.number)
  if (base === 'name') return isBlank(partsOf(value)?.first_name) || isBlank(partsOf(value)?.last_name)
  return isBlank(value)
}

const patterns = new Map<string, RegExp>()
const anything = /(?:)/

/**
 * Whether a pattern can be tested on the page: it is anchored at the start and has at most one repetition and
 * no backreference, so that its time does not explode with the length of the text.
 */
const isQuick = (pattern: string) => /^\^(?!.*\\[1-9k])[^|*+?{]*(?:[*+?{][^|*+?{]*)?$/.test(pattern)

/** Whether a text fits a pattern; any text fits an invalid one. */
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

/** Gives the error of a date in the compact form of date fields. */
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
  /** Tests the patterns that could block the page. */
  fitsSlowly?: (pattern: string, text: string) => boolean
  /** Parser for phone numbers. All numbers are valid until it is loaded. */
  parse?: typeof zoziParsePhoneNumber
  /** The region's word for a mobile phone, if a mobile number is required. */
  mobile?: string
  /** Refuses numbers of other countries than the chosen one, also those with a country code. */
  keepsToCountry?: boolean
}

/** An identifier that the server has refused, and the reason. */
export interface RefusedIdentifier {
  uid?: string
  message?: string
}

/** Finds the refused identifiers in a reply; each request gives them in a different place. */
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

/** Gives the error that prevents an identifier from being saved. */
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
