/** Teams, their members, labels and settings. */
export interface TeamsStore {}
