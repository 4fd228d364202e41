/*
 * Sets up the staff console's settings, greets new users and answers the console's requests.
 * seedAdmin has to run first, because greet and the handlers read the settings without checking
 * that they exist. adminHandlers joins the people and report handlers with its own for
 * integrations, the help message and the developers' settings.
 */
import { randomUUID } from 'node:crypto'
import type { AdminIntegration, AdminRequests, HelpMessage, RandomStuff } from '../../src/core/protocol/admin'
import type { IntegrationForm } from '../../src/core/protocol/integrations'
import { adminPeopleHandlers } from './admin-people'
import { byStaff, staffUids } from './admin-records'
import { adminReportsHandlers } from './admin-reports'
import { openGroup } from '../messages/group-records'
import { newIntegration } from '../account/integrations'
import { postMessage } from '../messages/message-records'
import { colleaguesIn } from '../orgs/org-records'
import { personUid } from '../account/people'
import type { Handlers, World } from '../world'

/** The account that greets new users. */
const helpAccount = personUid('Zozi')

export function seedAdmin(world: World): void {
  world.helpMessage = {
    enabled: true,
    message:
      'Welcome to Zozi! Find a colleague in the search and say hello. If anything is unclear, ask me here.',
  }
  world.sentUpgrades = new Set()
  world.randomStuff = new Map([
    ['maintenance', '{"planned":null}'],
    ['phone_versions', '{"ios":"1.0.0","android":"1.0.0"}'],
  ])
}

/** Sends a new user the help account's first message, if it is switched on. */
export function greet(world: World, user_uid: string): void {
  const { enabled, message } = world.helpMessage
  if (!enabled) return
  const members = [{ user_uid: helpAccount }, { user_uid }]
  // The group comes first because the message is posted under its uid.
  const { group_uid } = openGroup(world, { creator_uid: helpAccount, members })
  postMessage(world, group_uid, helpAccount, { message })
}

export const adminHandlers = (world: World): Handlers<AdminRequests> => {
  // Checks twice: byStaff demands a staff level, then the uid must be the help account's. An ADMIN
  // with another account therefore still gets the error.
  const byHelpAccount = <P, R extends object>(act: (payload: P) => R) =>
    byStaff(world, 'ADMIN,DEV,SALES', (payload: P, me) =>
      me.uid === helpAccount ? act(payload) : { error: 'Only the help account can do this' },
    )

  // Integrations are stored under their owner's uid, so the owner's name is added to a copy when
  // one is sent and is not stored with it.
  const withOwner = (user_uid: string, integration: AdminIntegration | ReturnType<typeof newIntegration>) => {
    const { first_name, last_name } = world.people.get(user_uid)!
    return { ...integration, userObj: { user_uid, first_name, last_name } }
  }
  // An unknown organisation gives an empty list: the bulk request then reports no members, and the
  // listing answers with no rows.
  const colleagues = (org_uid: string) => {
    const org = world.orgs.get(org_uid)
    return org ? colleaguesIn(org) : []
  }

  return {
    ...adminPeopleHandlers(world),
    ...adminReportsHandlers(world),

    'admin-bulk-integrations': byStaff(
      world,
      'ADMIN,DEV',
      ({ org_uid, integration }: { org_uid: string; integration: IntegrationForm }) => {
        const people = colleagues(org_uid)
        // Both checks come before the first write, so a refused request leaves no one with an
        // integration.
        if (!people.length) return { error: 'This organisation has no members' }
        if (!integration.type) return { error: 'Choose a provider' }
        const created = people.map((uid) => {
          // Each person gets a separate integration with its own random id. The org_uid is what
          // 'admin-get-integrations' filters by to tell these from the person's other ones.
          const one = newIntegration(world, randomUUID(), { ...integration, org_uid })
          world.integrations.set(uid, [...(world.integrations.get(uid) ?? []), one])
          return withOwner(uid, one)
        })
        // The answer is empty; the created integrations reach the console through this push.
        world.push(staffUids(world), 'new-admin-bulk-integrations', created)
        return {}
      },
    ),
    'admin-get-integrations': byStaff(world, 'ADMIN,DEV', ({ org_uid }: { org_uid: string }) => ({
      data: colleagues(org_uid).flatMap((uid) =>
        (world.integrations.get(uid) ?? [])
          .filter((one) => one.org_uid === org_uid)
          .map((one) => withOwner(uid, one)),
      ),
    })),

    'admin-get-help-account': () => ({ data: { user_uid: helpAccount } }),
    'admin-get-help-message': byHelpAccount(() => ({ data: world.helpMessage })),
    'admin-set-help-message': byHelpAccount(({ enabled, message }: HelpMessage) => {
      // A blank message is refused only while greeting is on: '  ' trims to nothing, but may be
      // saved with enabled false.
      if (enabled && !message?.trim()) return { error: 'Please enter a message' }
      world.helpMessage = { enabled, message }
      return { data: world.helpMessage }
    }),

    'admin-get-random-stuff': byStaff(world, 'DEV', () => ({
      data: [...world.randomStuff].map(([key, value]) => ({ key, value })),
    })),
    'admin-set-random-stuff': byStaff(world, 'DEV', ({ key, value }: RandomStuff) => {
      // Nothing is returned, which byStaff turns into {}.
      world.randomStuff.set(key, value)
    }),
    'search-index-methods': byStaff(world, 'DEV', ({ method }: { method: string }) => ({ started: method })),
    'search-reindex-type': byStaff(world, 'DEV', ({ type }: { type: string }) => ({ started: type })),
  }
}
