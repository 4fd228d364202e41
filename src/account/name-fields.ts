/** The parts of one's own name, as forms ask for them. */
export const nameFields = [
  { name: 'first_name', label: 'First Name', autocomplete: 'given-name' },
  { name: 'last_name', label: 'Last Name', autocomplete: 'family-name' },
] as const
