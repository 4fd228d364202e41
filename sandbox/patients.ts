import type { PatientRequests } from '../src/core/protocol/patients'
import type { Handlers, World } from './world'

export interface PatientsWorld {}

/** Fills this part of the hospital. */
export function seedPatients(_world: World): void {}

export const patientsHandlers = (_world: World): Handlers<PatientRequests> => ({})
