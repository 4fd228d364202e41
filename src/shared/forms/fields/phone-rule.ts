/**
 * A form rule: empty, at least eight digits or spaces in a row, or at least nine digits with common
 * separators.
 */
export const phone = (value: unknown): boolean =>
  value === null ||
  value === undefined ||
  value === '' ||
  /[\d\s]{8}|(?:\d[\s()./\u2010-\u2013-]*){9}/.test(String(value))
