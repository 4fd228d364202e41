export interface CallRequests {}

export interface CallPushes {}
