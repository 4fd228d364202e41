/** Who treats, 3 to 6 digits, and where, two more characters. Not everybody has one. */
export const isProviderNumber = (text: string | null): boolean => !text || /^\d{3,6}[a-z\d]{2}$/i.test(text)
