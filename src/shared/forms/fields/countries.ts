const names = new Intl.DisplayNames('en', { type: 'region', fallback: 'none' })

/** Gives the English name of a country by its code; undefined if there is none. */
export function countryName(code?: string | null): string | undefined {
  return code && /^[A-Z]{2}$/.test(code) ? names.of(code) : undefined
}
