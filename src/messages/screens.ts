/** Conversations and their list are nearly always seen together: they come in one piece. */
export { default as MessagesList } from './MessagesList.vue'
export { default as MessageThread } from './thread/MessageThread.vue'
