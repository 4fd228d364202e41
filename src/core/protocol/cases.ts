export interface CaseRequests {}

export interface CasePushes {}
