const names = new Intl.DisplayNames('en', { type: 'region', fallback: 'none' })

/** The English name of a country with this code, if there is one. */
export function countryName(code?: string | null): string | undefined {
  return code && /^[A-Z]{2}$/.test(code) ? names.of(code) : undefined
}
