import type { PeopleRequests } from '../src/core/protocol/people'
import type { Handlers, World } from './world'

export interface PeopleWorld {}

/** Fills this part of the hospital. */
export function seedPeople(_world: World): void {}

export const peopleHandlers = (_world: World): Handlers<PeopleRequests> => ({})
