export interface TeamRequests {}

export interface TeamPushes {}
