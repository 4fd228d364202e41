/** Patients, their notes, access, referral and handover. */
export interface PatientsStore {}
