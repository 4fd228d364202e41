export interface PhoneValue {
  /** The code of the country, such as "AU". */
  code: string | null
  /** As it was typed. */
  number: string
  normalized?: string
}

export interface NameValue {
  first_name: string
  last_name: string
}

export type IdentifierValue = string | PhoneValue | NameValue | null

/** The rules for a value. Each kind of identifier uses some of them. */
export interface IdentifierOptions {
  /** The identifier has no options to edit. */
  none?: boolean
  minlength?: number
  maxlength?: number
  /** A regular expression. */
  pattern?: string
  /** Says what is wrong with a value that does not match the pattern. */
  validationDesc?: string
  /** Two dates, or two ages; either may be missing. */
  range?: [lowest: DateEnd, highest: DateEnd] | null
  rangeType?: string | null
  /** The choices of a list. */
  options?: string[]
  /** The text that a list shows until the user chooses an option. */
  choose?: string
  /** Names of options that the user cannot change. */
  locked?: string[]
  _type?: string
  _hasErrors?: boolean
}

export type DateEnd = string | number | null

/** A detail that a team asks for, such as a record number. */
export interface Identifier {
  uid?: string
  label?: string
  value?: IdentifierValue
  /** "text", "date", "phone", "select" or "name"; can be followed by a colon and a name: "date:DOB". */
  type?: string
  desc?: string
  required?: boolean
  /** Asked for whenever a case is created. */
  autoask?: boolean
  /** Prefilled with the name of the signed-in user. */
  prefill?: boolean
  adv?: IdentifierOptions
  [option: string]: unknown
}
