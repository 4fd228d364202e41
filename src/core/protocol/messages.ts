export interface MessageRequests {}

export interface MessagePushes {}
