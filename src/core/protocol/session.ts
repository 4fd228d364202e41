export interface SessionRequests {}

export interface SessionPushes {}
