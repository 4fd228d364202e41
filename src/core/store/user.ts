/** The person who is signed in: record, attributes, settings and session. */
export interface UserStore {}
