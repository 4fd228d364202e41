/*
 * Holds the state of the team form and its conversions: a record becomes fields, edits are merged
 * with those of others, the fields are checked, and the result becomes the payload of an update.
 * Categories are one flat list in the record and in the payload, but split by kind in the form, so
 * `fieldsOf` and `toTeamUpdate` convert them in opposite directions. The switches that begin with
 * `has` are derived from their texts when a record is read.
 */
import type { DataOf } from '@/core/protocol'
import type { Identifier } from '@/core/records/identifiers'
import type { CaseCategory, KnownTeam, TeamCaseKind } from '@/core/records/teams'
import type { FieldState } from '@/shared/forms/form'
import { fieldState, isFilled } from '@/shared/forms/form'
import type { Merge } from '@/shared/forms/record-form'
import { mergeLists } from '@/shared/forms/merge-lists'
import { isSameCategory, tidyCategory } from './case-categories'

type ByKind<T> = Record<TeamCaseKind, T[]>

/** The fields of a team in the form. */
export interface TeamFields {
  org_uid: string | null
  name: string | null
  description: string | null
  hasAvailability: boolean
  availability: string | null
  public: boolean
  include_in_integrations: boolean
  invite_only: boolean
  approve_org_members: boolean
  case_categories: ByKind<CaseCategory>
  case_identifiers: ByKind<Identifier>
  allow_guest_cases: boolean
  allow_patient_cases: boolean
  allow_outbound_cases: boolean
  hide_closed_guest_cases: boolean
  hasAutoReply: boolean
  auto_reply_message: string | null
  /**
   * Null in a blank form, which `teamRules` treats as off. A record that is read gives true or
   * false.
   */
  hasDisclaimer: boolean | null
  disclaimer: string | null
  powerlist_enabled: boolean
}

const noLists = <T>(): ByKind<T> => ({ patient: [], guest: [], standard: [] })

/**
 * A function, so that each form gets lists of its own. Its keys also tell `fieldsOf` which parts
 * of a record belong to the form.
 */
export const blankTeamForm = (): TeamFields => ({
  org_uid: null,
  name: null,
  description: null,
  hasAvailability: false,
  availability: null,
  public: false,
  include_in_integrations: true,
  invite_only: false,
  approve_org_members: false,
  case_categories: noLists(),
  case_identifiers: noLists(),
  allow_guest_cases: false,
  allow_patient_cases: false,
  allow_outbound_cases: false,
  hide_closed_guest_cases: false,
  hasAutoReply: false,
  auto_reply_message: null,
  hasDisclaimer: null,
  disclaimer: null,
  powerlist_enabled: false,
})

const categoriesByKind = (list: CaseCategory[]): ByKind<CaseCategory> => {
  // Leaves out deleted categories, so the form does not list them.
  const of = (kind: TeamCaseKind) =>
    list.filter(({ type, deleted }) => type === kind && !deleted).map(tidyCategory)
  return { patient: of('patient'), guest: of('guest'), standard: of('standard') }
}

/** Gives the fields from the team's record, or null if it is not loaded. */
export function fieldsOf(team: KnownTeam): Partial<TeamFields> | null {
  // The name is the sign that the record is loaded. An empty name counts as missing, too.
  if (!team.name) return null
  // Takes over the names that the form knows. Fields that are null are left out of the result, so
  // the caller can tell them from known values. The lists and switches below are spread later and
  // replace what was copied.
  const known = Object.entries(team).filter(([name, value]) => name in blankTeamForm() && value !== null)
  return {
    ...Object.fromEntries(known),
    case_categories: categoriesByKind(team.case_categories ?? []),
    case_identifiers: { ...noLists<Identifier>(), ...team.case_identifiers },
    hasAvailability: !!team.availability,
    hasAutoReply: !!team.auto_reply_message,
    hasDisclaimer: !!team.disclaimer,
  }
}

/**
 * Patient cases win if both switches are set.
 */
export const kindOfGuests = ({ allow_patient_cases, allow_guest_cases }: TeamFields): TeamCaseKind =>
  allow_patient_cases ? 'patient' : allow_guest_cases ? 'guest' : 'standard'

/**
 * Uids decide if both sides have one. Otherwise label and type have to agree, so an identifier
 * without a uid still matches its counterpart that has one.
 */
const isSameIdentifier = (one: Identifier, other: Identifier) =>
  one.uid && other.uid ? one.uid === other.uid : one.label === other.label && one.type === other.type

export const mergeCategories = (before: CaseCategory[], mine: CaseCategory[], theirs: CaseCategory[]) =>
  mergeLists(before, mine, theirs, isSameCategory)

export const mergeIdentifiers = (before: Identifier[], mine: Identifier[], theirs: Identifier[]) =>
  mergeLists(before, mine, theirs, isSameIdentifier)

type MergeList<T> = (before: T[], mine: T[], theirs: T[]) => T[]

/**
 * Turns a merge of plain lists into one of lists by kind. The kinds are merged separately, so an
 * entry that changes its kind is missing from one list and new in the other.
 */
const eachKind =
  <T>(merge: MergeList<T>) =>
  (before: ByKind<T>, mine: ByKind<T>, theirs: ByKind<T>): ByKind<T> => {
    const of = (kind: TeamCaseKind) => merge(before[kind], mine[kind], theirs[kind])
    return { patient: of('patient'), guest: of('guest'), standard: of('standard') }
  }

/** Merges the lists with changes of other admins, because they are saved as a whole. */
export const mergeTeam: Merge<TeamFields> = {
  case_categories: eachKind(mergeCategories),
  case_identifiers: eachKind(mergeIdentifiers),
}

/** Fields that are merged as one: the kinds of guests exclude each other, a switch belongs to its text. */
export const fieldsTogether: (keyof TeamFields)[][] = [
  ['allow_guest_cases', 'allow_patient_cases'],
  ['hasAvailability', 'availability'],
  ['hasAutoReply', 'auto_reply_message'],
  ['hasDisclaimer', 'disclaimer'],
]

/**
 * Compared with the `length` of the string, so a text of exactly 75 still passes.
 */
export const maxAvailability = 75
export const maxDisclaimer = 300

export function teamRules(form: TeamFields) {
  const { name, description, org_uid, availability, auto_reply_message, disclaimer } = form
  // Builds the state of a text that matters while its switch is on; true means that a check is
  // passed. With the switch off both checks pass, whatever the text holds. An availability of 76
  // characters thus fails `maxLength` if `hasAvailability` is set, and passes if it is not. Null
  // has the length 0, and the default of Infinity sets no limit.
  const needed = (text: string | null, isOn: boolean | null, length = Infinity): FieldState =>
    fieldState(text, { required: !isOn || isFilled(text), maxLength: !isOn || (text?.length ?? 0) <= length })
  return {
    name: needed(name, true),
    description: needed(description, true),
    org_uid: needed(org_uid, true),
    availability: needed(availability, form.hasAvailability, maxAvailability),
    auto_reply_message: needed(auto_reply_message, form.hasAutoReply),
    disclaimer: needed(disclaimer, form.hasDisclaimer, maxDisclaimer),
  }
}

export type TeamRules = ReturnType<typeof teamRules>

/** Gives the payload that saves the fields of a team. */
export const toTeamUpdate = (team_uid: string, fields: TeamFields): DataOf<'team-update'> => ({
  ...fields,
  team_uid,
  case_categories: Object.values(fields.case_categories).flat(),
  case_identifiers_config: { required: 'off' },
})
