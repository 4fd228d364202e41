export interface UnreadRequests {}

export interface UnreadPushes {}
