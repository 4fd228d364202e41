/** A form rule: empty, or at least eight digits, blanks among them. */
export const phone = (value: unknown): boolean =>
  value === null || value === undefined || value === '' || /[\d\s]{8}/.test(String(value))
