/*
 * Keeps a list of integrations for each user and answers the requests to list, create, change,
 * disable and remove them. `seedIntegrations` must run first, because it creates the map that the
 * handlers read. Handlers search only the caller's own list, so a key from another user's list is
 * answered as not found.
 */
import { randomUUID } from 'node:crypto'
import type { IntegrationForm, IntegrationRequests } from '../../src/core/protocol/integrations'
import type { Integration } from '../../src/core/records/integrations'
import { personUid } from './people'
import { uidOf } from '../uid'
import type { Handlers, World } from '../world'

export interface IntegrationsWorld {
  /** By user uid. */
  integrations: Map<string, Integration[]>
}

const endpoint = (key: string) => `https://connect.zozi.example/integration/${key}`

export function newIntegration(
  world: World,
  int_key: string,
  { editing: _, ...details }: Partial<Integration & IntegrationForm>,
): Integration {
  // The details are spread last, so a given `create_date` or `disabled` replaces its default,
  // while `editing` never reaches the record.
  return {
    int_key,
    integration: null,
    alias: null,
    type: null,
    team_uids: [],
    org_uid: null,
    last_used: null,
    disabled: false,
    create_date: world.now(),
    include_user_teams: false,
    endPointUrl: endpoint(int_key),
    ...details,
  }
}

export function seedIntegrations(world: World): void {
  const make = (name: string, details: Partial<Integration>) =>
    newIntegration(world, uidOf(`integration:${name}`), {
      org_uid: uidOf('org:harbourside'),
      create_date: world.at(13, '9:00'),
      ...details,
    })
  world.integrations = new Map([
    [
      personUid('Amelia'),
      [
        make('radiology', {
          type: 'VISAGE',
          alias: 'Radiology reports',
          team_uids: [uidOf('team:respiratory')],
          last_used: world.at(0, '8:05'),
        }),
        make('clinic', { type: 'BESTPRAC', alias: 'Chest clinic', include_user_teams: true, disabled: true }),
      ],
    ],
  ])
}

export const integrationsHandlers = (world: World): Handlers<IntegrationRequests> => {
  const change = (owner: string, int_key: string, changes: Partial<Integration>) => {
    const integration = world.integrations.get(owner)?.find((known) => known.int_key === int_key)
    if (!integration) return { error: 'Integration not found' }
    // Edits the stored object in place, so the list needs no update, and replies with that same
    // object.
    return { data: Object.assign(integration, changes) }
  }

  return {
    'my-integrations': (_, me) => ({ data: world.integrations.get(me.uid) ?? [] }),

    'new-integration': (form, me) => {
      if (!form.type) return { error: 'Choose a provider' }
      const integration = newIntegration(world, randomUUID(), form)
      // Users without seeded integrations have no entry yet, so their list starts empty.
      world.integrations.set(me.uid, [...(world.integrations.get(me.uid) ?? []), integration])
      return { data: integration }
    },

    'change-integration': ({ expired, ...changes }, me) => {
      // With `expired`, an empty change only looks the integration up. The filter below then drops
      // it by identity, which works because the reply holds the stored object itself; the caller
      // still receives the removed record.
      const reply = change(me.uid, changes.int_key, expired ? {} : changes)
      if (expired && reply.data) {
        const rest = world.integrations.get(me.uid)!.filter((known) => known !== reply.data)
        world.integrations.set(me.uid, rest)
      }
      return reply
    },

    'change-integration-status': ({ int_key, disabled }, me) => change(me.uid, int_key, { disabled }),
  }
}
