export interface PhoneValue {
  /** Of the country, such as "AU". */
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

/** What a value has to look like; each kind of identifier has its own of these. */
export interface IdentifierOptions {
  /** There is nothing to choose. */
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
  /** Stands in the place of a choice. */
  choose?: string
  /** Names of options that stay as they are. */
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
  /** "text", "date", "phone", "select", "name", or one of them, a colon and a name of its own. */
  type?: string
  desc?: string
  required?: boolean
  /** Asked for whenever a case is created. */
  autoask?: boolean
  /** Begins with the name of the signed-in user. */
  prefill?: boolean
  adv?: IdentifierOptions
  [option: string]: unknown
}
