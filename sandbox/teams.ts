import type { TeamRequests } from '../src/core/protocol/teams'
import type { Handlers, World } from './world'

export interface TeamsWorld {}

/** Fills this part of the hospital. */
export function seedTeams(_world: World): void {}

export const teamsHandlers = (_world: World): Handlers<TeamRequests> => ({})
