/** Accepts 3 to 6 digits for the person and 2 characters for the place, or an empty text. */
export const isProviderNumber = (text: string | null): boolean => !text || /^\d{3,6}[a-z\d]{2}$/i.test(text)
