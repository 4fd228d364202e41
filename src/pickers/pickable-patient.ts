import type { PatientSkel } from '@/core/records/patients'

/** A patient in a picker; a text in `_disabled` is the reason why the patient cannot be selected. */
export type PickablePatient = PatientSkel & { _disabled?: boolean | string }

/** Sets `_disabled` for patients who cannot be selected. */
export type MapMyPatients = (patient: PickablePatient) => PickablePatient
