import type { CaseRequests } from '../src/core/protocol/cases'
import type { Handlers, World } from './world'

export interface CasesWorld {}

/** Fills this part of the hospital. */
export function seedCases(_world: World): void {}

export const casesHandlers = (_world: World): Handlers<CaseRequests> => ({})
