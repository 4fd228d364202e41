/** Everybody else: people, contacts and contact groups. */
export interface UsersStore {}
