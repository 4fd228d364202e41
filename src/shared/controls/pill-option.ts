export interface PillOption<Value> {
  /** Markup. */
  text: string
  value: Value
  /** Further classes, for example the colour of a priority. */
  cls?: string
  /** Further attributes, for example the older ids. */
  attrs?: Record<string, string>
}
