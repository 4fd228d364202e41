import type { OrgRequests } from '../src/core/protocol/orgs'
import type { Handlers, World } from './world'

export interface OrgsWorld {}

/** Fills this part of the hospital. */
export function seedOrgs(_world: World): void {}

export const orgsHandlers = (_world: World): Handlers<OrgRequests> => ({})
