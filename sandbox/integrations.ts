import type { IntegrationRequests } from '../src/core/protocol/integrations'
import type { Handlers, World } from './world'

export interface IntegrationsWorld {}

/** Fills this part of the hospital. */
export function seedIntegrations(_world: World): void {}

export const integrationsHandlers = (_world: World): Handlers<IntegrationRequests> => ({})
