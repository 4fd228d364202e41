import type { AdminRequests } from '../../src/core/protocol/admin'
import type { NetworkQuery } from '../../src/core/protocol/lookups'
import { searchable } from '../../src/core/text'
import type { Account } from '../account/accounts'
import { changeProfile, mailCode } from '../account/accounts'
import { adminUser, byStaff, staffUids } from './admin-records'
import { orgFor, pushOrg } from '../orgs/org-records'
import { teamFor } from '../teams/team-records'
import type { Handlers, World } from '../world'

type PeopleAdminRequests = Pick<
  AdminRequests,
  | Extract<
      keyof AdminRequests,
      `admin-${string}-user` | `admin-search-${string}` | `admin-${string}-features`
    >
  | 'admin-toggle-approve-org'
  | 'get-sent-guest-upgrade-user-uids'
>

const manage = 'ADMIN,DEV'
const everyLevel = 'ADMIN,DEV,SALES'

const holds = (searchText: string | null, ...texts: (string | null | undefined)[]) =>
  searchable(texts.join(' ')).includes(searchable(searchText ?? '').trim())

/** The requests with which the staff manage people, organisations and features. */
export const adminPeopleHandlers = (world: World): Handlers<PeopleAdminRequests> => {
  const page = <T>(found: T[], { page = 0, pageSize = found.length }: NetworkQuery) => ({
    data: found.slice(page * pageSize, (page + 1) * pageSize),
    nextPage: found.length > (page + 1) * pageSize,
  })

  const endSessionsOf = (user_uid: string) =>
    world.endSessions(
      [...world.sessions].filter(([, one]) => one.user_uid === user_uid).map(([token]) => token),
    )

  /** Changes an account, and ends its sessions if it is deactivated. */
  const change = (own: Account['own'], deactivated?: boolean) =>
    byStaff(world, manage, ({ user_uid }: { user_uid: string }, me) => {
      if (!world.accounts.has(user_uid)) return { error: 'There is no such account' }
      if (user_uid === me.uid && deactivated) return { error: 'You cannot lock yourself out' }
      changeProfile(world, user_uid, { own, known: deactivated === undefined ? {} : { deactivated } })
      if (deactivated) endSessionsOf(user_uid)
      return {}
    })

  const setFeatures = (add: boolean) =>
    byStaff(
      world,
      manage,
      ({ entity_type, entity_id, features }: AdminRequests['admin-add-features']['data']) => {
        const combined = (known: string[]) => [
          ...known.filter((feature) => !features.includes(feature)),
          ...(add ? features : []),
        ]
        if (entity_type === 'user' && world.accounts.has(entity_id)) {
          const { own } = world.accounts.get(entity_id)!
          const identifiers = combined((own.features ?? []).map(({ identifier }) => identifier))
          const own_features = identifiers.map((identifier) => ({ identifier, user_uid: entity_id }))
          changeProfile(world, entity_id, { own: { features: own_features } })
          return {}
        }
        const org = entity_type === 'org' && world.orgs.get(entity_id)
        if (!org) return { error: 'There is nothing with this uid' }
        org.record.org_features = combined(org.record.org_features ?? [])
        pushOrg(world, org.org_uid)
        for (const { user_uid } of org.members)
          if (world.accounts.has(user_uid)) changeProfile(world, user_uid, {})
        return {}
      },
    )

  return {
    'admin-search-users': byStaff(world, manage, ({ searchText }: { searchText: string | null }) => ({
      data: [...world.accounts.keys()]
        .map((uid) => adminUser(world, uid))
        .filter((user) =>
          holds(searchText, user.first_name, user.last_name, user.email, user.user_uid, ...user.usernames),
        )
        .sort((a, b) => a.first_name.localeCompare(b.first_name)),
    })),
    'admin-search-orgs': byStaff(world, everyLevel, (query: NetworkQuery, me) => {
      const found = [...world.orgs.values()]
        .filter(({ org_uid, record }) => holds(query.searchText, record.org_name, org_uid))
        .sort((a, b) => (a.record.org_name ?? '').localeCompare(b.record.org_name ?? ''))
      return page(
        found.map((org) => orgFor(world, org, me.uid)),
        query,
      )
    }),
    'admin-search-teams': byStaff(world, manage, (query: NetworkQuery, me) => {
      const { searchText, orgPool = [] } = query
      const found = [...world.teams.values()].filter(
        (team) =>
          !team.individual_uid &&
          !team.deleted &&
          holds(searchText, team.name) &&
          (!orgPool.length || orgPool.includes(team.org_uid ?? '')),
      )
      return { data: found.map((team) => teamFor(world, team, me.uid)) }
    }),

    'admin-approve-user': change({ approved: true }),
    'admin-activate-user': change({}, false),
    'admin-deactivate-user': change({}, true),
    'admin-delete-user': change({ deleted: true }, true),
    'admin-restore-user': change({ deleted: false }, false),
    'admin-reset-password-for-user': byStaff(world, manage, ({ user_uid }: { user_uid: string }) => {
      const { email } = world.accounts.get(user_uid) ?? {}
      if (!email) return { error: 'This person has no email address' }
      mailCode(world, '/reset-password', { purpose: 'reset', user_uid, email })
      return {}
    }),

    'admin-upgrade-guest-user': byStaff(world, manage, ({ user_uid }: { user_uid: string }) => {
      const { email } = world.accounts.get(user_uid) ?? {}
      if (!world.people.get(user_uid)?.is_guest) return { error: 'This person has a full account' }
      if (!email) return { error: 'This guest has no email address' }
      mailCode(world, '/register', { purpose: 'upgrade', user_uid, email })
      world.sentUpgrades.add(user_uid)
      world.push(staffUids(world), 'sent-guest-upgrade-user-uids', { sentUserUids: [...world.sentUpgrades] })
      return { message: `We have sent an invitation to ${email}` }
    }),
    'get-sent-guest-upgrade-user-uids': byStaff(world, manage, () => ({
      body: { data: { sentUserUids: [...world.sentUpgrades] } },
    })),

    'admin-toggle-approve-org': byStaff(world, manage, ({ org_uid }: { org_uid: string }) => {
      const org = world.orgs.get(org_uid)
      if (!org) return { error: 'Organisation not found' }
      org.record.approved = !org.record.approved
      pushOrg(world, org_uid)
      return {}
    }),
    'admin-add-features': setFeatures(true),
    'admin-remove-features': setFeatures(false),
  }
}
