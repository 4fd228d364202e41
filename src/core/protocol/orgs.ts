export interface OrgRequests {}

export interface OrgPushes {}
