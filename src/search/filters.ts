import { addDays, parseISO } from 'date-fns'
import type { Words } from '@/core/region'
import type { SearchQuery } from '@/core/protocol/lookups'
import type { PillOption } from '@/shared/components/pill-option'

/** The parts of the index that each choice searches; nothing of its own searches everything. */
const prefixes = {
  all: [''],
  messages: ['chat_message::'],
  cases: ['case::', 'case_message::'],
  orgs: ['org::', 'org_post::'],
  patients: ['patient_card::', 'patient_card_log::'],
  teams: ['team::', 'team_message::'],
  users: ['user::'],
}
export type Kind = keyof typeof prefixes

export const prefixesOf = (kind: Kind): string[] => prefixes[kind]

export const kindOptions = (words: Words): PillOption<Kind>[] =>
  (Object.keys(prefixes) as Kind[]).map((value) => ({
    value,
    text: value === 'orgs' ? words.orgs : value === 'users' ? 'people' : value,
  }))

/** "yyyy-MM-dd", or empty. */
export interface Days {
  from: string
  to: string
}

/** From the first moment of one day to the last of the other, by the clock on the user's wall. */
export const boundsOf = ({ from, to }: Days): NonNullable<SearchQuery['filterDates']> => ({
  start: from ? parseISO(from).getTime() : null,
  end: to ? addDays(parseISO(to), 1).getTime() - 1 : null,
})
