import type { FieldState } from '../form'

/** Attributes that connect a field with its label and error messages. */
export interface FieldAttrs {
  id: string
  class: string
  'aria-label'?: string
  'aria-describedby': string
  'aria-invalid': boolean
}

/** Common props of fields with their own label. */
export interface LabelledField {
  label?: string | null
  /** Marks the label, but does not validate the field. */
  required?: boolean
  /** The validation state of the field. */
  state?: FieldState
  placeholder?: string
  disabled?: boolean
}
