/** Organisations, their members, teams, patients and posts. */
export interface OrgsStore {}
