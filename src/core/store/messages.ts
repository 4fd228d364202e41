/** Conversations and their messages. */
export interface MessagesStore {}
