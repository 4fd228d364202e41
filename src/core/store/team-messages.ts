/** The chat inside each team. */
export interface TeamMessagesStore {}
