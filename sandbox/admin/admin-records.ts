import type { Envelope } from '../../src/core/protocol'
import type { AdminUser } from '../../src/core/protocol/admin'
import type { Asker, World } from '../world'

export interface AdminWorld {
  helpMessage: { enabled: boolean; message: string }
  /** Guests who were invited to a full account. */
  sentUpgrades: Set<string>
  /** The developers' settings: JSON text by key. */
  randomStuff: Map<string, string>
}

const day = 24 * 60 * 60 * 1000

/** Gives a number below the limit, always the same for the same uid. */
const spread = (uid: string, limit: number) => parseInt(uid.slice(0, 8), 16) % limit

/** Gives when a user registered; for everything in the seed data, a time in the past two years. */
export const beganAt = (world: World, uid: string): number =>
  world.accounts.get(uid)?.registered ?? world.now() - spread(uid, 730) * day

export function lastActive(world: World, uid: string): number | null {
  const used = [...world.sessions.values()].filter((session) => session.user_uid === uid)
  if (used.length) return Math.max(...used.map(({ last_used }) => Number(last_used)))
  const days = spread(uid, 45)
  return days > 40 ? null : world.now() - days * day
}

export const wasActive = (world: World, uid: string, days: number): boolean =>
  (lastActive(world, uid) ?? 0) > world.now() - days * day

export const staffUids = (world: World): string[] =>
  [...world.accounts].filter(([, { own }]) => own.auths?.length).map(([uid]) => uid)

/** Wraps a handler so that it refuses users who have none of these comma-separated staff levels. */
export const byStaff =
  <P, R extends object>(world: World, levels: string, act: (payload: P, me: Asker) => R | void) =>
  (payload: P, me: Asker): R | Envelope<never> => {
    const { auths = [] } = world.accounts.get(me.uid)!.own
    if (!levels.split(',').some((level) => auths.includes(level))) return { error: 'You may not do this' }
    return act(payload, me) ?? {}
  }

/** Gives an account as the staff console shows it. */
export function adminUser(world: World, user_uid: string): AdminUser {
  const { email, own } = world.accounts.get(user_uid)!
  const { title_name, first_name, last_name, deactivated, is_guest, is_patient } = world.people.get(user_uid)!
  const org = [...world.orgs.values()].find(({ members }) => members.some((one) => one.user_uid === user_uid))
  const phone = own.mobile_phone_obj?.normalized
  const methods =
    is_guest && phone ? [{ auth_type: 'mobile_otp', username: phone }] : (own.user_identifiers ?? [])
  return {
    user_uid,
    title_name,
    first_name,
    last_name,
    email: email || null,
    usernames: methods.flatMap(({ username }) => username ?? []),
    user_features: (own.features ?? []).map(({ identifier }) => identifier),
    approved: !!own.approved,
    deactivated: !!deactivated,
    deleted: !!own.deleted,
    is_guest,
    is_patient,
    login_methods: methods.map(({ auth_type, username = '' }) => ({
      auth_type,
      username,
      ...(auth_type.startsWith('sso') && {
        sso_login_entity: org?.record.org_name,
        sso_login_url: `https://sso.zozi.example/login/${org?.org_uid}`,
      }),
    })),
  }
}
