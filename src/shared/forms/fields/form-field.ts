import type { FieldState } from '../form'

/** What ties a field to its label and to what is wrong with it. */
export interface FieldAttrs {
  id: string
  class: string
  'aria-label'?: string
  'aria-describedby': string
  'aria-invalid': boolean
}

/** What every field has that brings its own label. */
export interface LabelledField {
  label?: string | null
  /** Only marks the label. */
  required?: boolean
  /** The field's part of the form's rules. */
  state?: FieldState
  placeholder?: string
  disabled?: boolean
}
