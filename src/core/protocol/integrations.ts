export interface IntegrationRequests {}
