export interface PhoneValue {
  code: string
  number: string
  normalized?: string
}

export type IdentifierValue = string | PhoneValue | { first_name: string; last_name: string } | null

/** A detail that a team asks for, such as a record number. */
export interface Identifier {
  uid?: string
  label?: string
  value?: IdentifierValue
  /** "text", "date", "phone", "select", "name", or one of them, a colon and a name of its own. */
  type?: string
  required?: boolean
  [option: string]: unknown
}
