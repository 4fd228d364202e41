/** A form rule: empty, at least eight digits with blanks among them, or at least nine written as people do. */
export const phone = (value: unknown): boolean =>
  value === null ||
  value === undefined ||
  value === '' ||
  /[\d\s]{8}|(?:\d[\s()./\u2010-\u2013-]*){9}/.test(String(value))
