/** Unread sets and counts, and the registration for notifications. */
export interface UnreadsStore {}
