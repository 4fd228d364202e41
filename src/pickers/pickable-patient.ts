import type { PatientSkel } from '@/core/records/patients'

/** A patient as a picker offers them; a text tells why they cannot be chosen. */
export type PickablePatient = PatientSkel & { _disabled?: boolean | string }

/** How a form limits which patients can be chosen. */
export type MapMyPatients = (patient: PickablePatient) => PickablePatient
