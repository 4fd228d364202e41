/*
 * Translates the user's choices into parts of a search query: a kind becomes the index prefixes to
 * search, and a range of days becomes a start and an end.
 */
import type { SearchQuery } from '@/core/protocol/lookups'
import type { Words } from '@/core/region'
import type { Days } from '@/shared/forms/fields/day-range'
import { dayRangeOf } from '@/shared/forms/fields/day-range'
import type { PillOption } from '@/shared/controls/pill-option'

/** The parts of the index that each choice searches. An empty text stands for everything. */
const prefixes = {
  all: [''],
  messages: ['chat_message::'],
  cases: ['case::', 'case_message::'],
  orgs: ['org::', 'org_post::'],
  patients: ['patient_card::', 'patient_card_log::'],
  teams: ['team::', 'team_message::'],
  users: ['user::'],
}
/**
 * Derived from the keys above, so a new entry there is accepted as a kind and also appears among
 * the options, in the order of the entries.
 */
export type Kind = keyof typeof prefixes

export const prefixesOf = (kind: Kind): string[] => prefixes[kind]

export const kindOptions = (words: Words): PillOption<Kind>[] =>
  (Object.keys(prefixes) as Kind[]).map((value) => ({
    value,
    text: value === 'orgs' ? words.orgs : value === 'users' ? 'people' : value,
  }))

export function boundsOf(days: Days): NonNullable<SearchQuery['filterDates']> {
  const { startDate: start, endDate: end } = dayRangeOf(days)
  return { start, end }
}
