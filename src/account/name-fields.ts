/** The name fields of forms about the user's own account. */
export const nameFields = [
  { name: 'first_name', label: 'First Name', autocomplete: 'given-name' },
  { name: 'last_name', label: 'Last Name', autocomplete: 'family-name' },
] as const
