export interface PatientRequests {}

export interface PatientPushes {}
