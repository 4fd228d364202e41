/*
 * Builds the rows of the staff console's exports and the growth chart from the world's in-memory
 * maps. Each handler is wrapped by byStaff, which checks the caller's staff level before any row
 * is built, so the helpers at the top of adminReportsHandlers do no checks of their own. Those
 * helpers join people, organisations, teams and cases by uid; countsOf and networkAt assemble the
 * two larger results and the handlers shape the others in place. Registration and activity times
 * come from admin-records, which derives a steady substitute from the uid when none is recorded.
 */
import type { AdminRequests, GrowthData, OrgCountsRow } from '../../src/core/protocol/admin'
import { adminUser, beganAt, byStaff, lastActive, wasActive } from './admin-records'
import type { SandboxCase } from '../cases/case-records'
import type { SandboxOrg } from '../orgs/org-records'
import { colleaguesIn, isColleague, orgTeams } from '../orgs/org-records'
import type { Handlers, World } from '../world'

type ReportRequests = Pick<
  AdminRequests,
  | 'admin-billing-info'
  | 'admin-guest-case-volume'
  | 'admin-user-activity'
  | 'admin-medadvisor-pharmacy-list'
  | 'admin-medadvisor-case-activity'
  | 'admin-orgs-counts'
  | 'admin-growth-data'
>

/**
 * byStaff splits this at the commas and compares the parts exactly, so a space after a comma would
 * stop that level from matching.
 */
const everyLevel = 'ADMIN,DEV,SALES'

/** The staff console's exports, and the data of the growth chart. */
export const adminReportsHandlers = (world: World): Handlers<ReportRequests> => {
  // Gives undefined for an unknown person, so that callers choose the fallback: '' for a creator,
  // null for a claimer.
  const nameOf = (uid: string | null | undefined) => world.people.get(uid ?? '')?.fullName
  // A person can be in several organisations. Billing lists them all; callers that destructure one
  // get the organisation that was added to world.orgs first.
  const orgsOf = (uid: string) => [...world.orgs.values()].filter((org) => isColleague(org, uid))
  const orgName = ({ record }: SandboxOrg) => record.org_name ?? ''
  // Cases are matched through the organisation's teams by team_uid.
  const casesOf = (org: SandboxOrg) => {
    const teams = new Set(orgTeams(world, org.org_uid).map(({ team_uid }) => team_uid))
    return [...world.cases.values()].filter(({ team_uid }) => teams.has(team_uid))
  }

  // Mixes two kinds of figure. Members, active members and teams are counted as they are now,
  // while the "new" figures and the case counts cover only times that isNew accepts. Active means
  // within 30 days of world.now(), whatever range was asked for.
  function countsOf(org: SandboxOrg, isNew: (time: number) => boolean): OrgCountsRow {
    const people = colleaguesIn(org)
    const teams = orgTeams(world, org.org_uid)
    const cases = casesOf(org).filter(({ date_created }) => isNew(date_created))
    // Counts within the cases already narrowed by isNew, so a case of another type than the five
    // below appears in no column.
    const ofType = (type: SandboxCase['case_type']) =>
      cases.filter(({ case_type }) => case_type === type).length
    // A member without date_joined is treated as having joined at 0, which is not new for a range
    // with a positive start.
    return {
      org_uid: org.org_uid,
      org_name: orgName(org),
      parent_org_name: null,
      reference_uid: null,
      deleted: !!org.record.deleted,
      total_org_members: people.length,
      total_new_org_members: org.members.filter(({ date_joined = 0 }) => isNew(date_joined)).length,
      total_active_org_members: people.filter((uid) => wasActive(world, uid, 30)).length,
      total_teams: teams.length,
      total_new_teams: teams.filter(({ date_created }) => isNew(date_created)).length,
      total_standard_cases: ofType('STANDARD'),
      total_referrer_inbound_cases: ofType('GUEST_INBOUND'),
      total_referrer_outbound_cases: ofType('GUEST_OUTBOUND'),
      total_patient_inbound_cases: ofType('GUEST_PATIENT_INBOUND'),
      total_patient_outbound_cases: ofType('GUEST_PATIENT_OUTBOUND'),
    }
  }

  // Filters by when people, teams and organisations began. Memberships have no history here: the
  // lists are the current ones, cut down to people who had registered by the timestamp.
  function networkAt(timestamp: number): GrowthData {
    // Team and organisation uids go through beganAt too. Where no account has the uid, its first
    // eight hex digits decide: '000002e4' is 740, 740 % 730 is 10, so the start is ten days before
    // world.now(). A start equal to the timestamp counts as there.
    const wasThere = (uid: string) => beganAt(world, uid) <= timestamp
    const people = new Set([...world.accounts.keys()].filter(wasThere))
    const teams = [...world.teams.values()].filter((team) => !team.individual_uid && wasThere(team.team_uid))
    // Keeps member lists within the users of the same result, so that no list refers to an id the
    // chart has no entry for.
    const there = (uids: string[]) => uids.filter((uid) => people.has(uid))
    return {
      users: [...people].map((id) => ({
        id,
        type: 'user',
        name: nameOf(id),
        is_guest: !!world.people.get(id)?.is_guest,
      })),
      teams: teams.map(({ team_uid, name, members }) => ({
        id: team_uid,
        type: 'team',
        name: name ?? '',
        members: there(members.map(({ user_uid }) => user_uid)),
      })),
      orgs: [...world.orgs.values()]
        .filter(({ org_uid }) => wasThere(org_uid))
        .map((org) => ({
          id: org.org_uid,
          type: 'org',
          name: orgName(org),
          members: there(colleaguesIn(org)),
          teams: teams.filter(({ org_uid }) => org_uid === org.org_uid).map(({ team_uid }) => team_uid),
        })),
    }
  }

  return {
    'admin-billing-info': byStaff(world, everyLevel, ({ org_uids }: { org_uids: string[] }) => {
      // An unknown uid adds nothing, because flatMap flattens the empty array away.
      const chosen = org_uids.flatMap((uid) => world.orgs.get(uid) ?? [])
      // The Set gives one row to a person who is in two of the chosen organisations.
      const people = [...new Set(chosen.flatMap(colleaguesIn))]
      return {
        data: people.map((uid) => {
          const { first_name, last_name } = world.people.get(uid)!
          // Lists all the person's organisations, not just the chosen ones: a request for one
          // still shows a second that the person belongs to.
          const orgs = orgsOf(uid)
          const teams = [...world.teams.values()].filter(
            (team) => !team.individual_uid && team.members.some(({ user_uid }) => user_uid === uid),
          )
          return {
            first_name,
            last_name,
            date_registered: beganAt(world, uid),
            org_uids: orgs.map(({ org_uid }) => org_uid),
            org_names: orgs.map(orgName),
            teams: teams.map(({ name }) => name).join(', '),
            last_login: lastActive(world, uid),
            week_active: wasActive(world, uid, 7),
            month_active: wasActive(world, uid, 30),
          }
        }),
      }
    }),

    'admin-guest-case-volume': byStaff(world, everyLevel, ({ org_uids }: { org_uids: string[] }) => ({
      data: org_uids.flatMap((uid) => {
        const org = world.orgs.get(uid)
        // An unknown organisation adds no rows and does not fail the whole export.
        if (!org) return []
        return casesOf(org)
          .filter(({ case_type }) => case_type?.startsWith('GUEST'))
          .map((one) => {
            const { name, case_prefix } = world.teams.get(one.team_uid)!
            // Destructuring defaults replace undefined, so a field that past lacks is sent as null
            // and the row keeps all its columns.
            const {
              date_claimed = null,
              date_closed = null,
              closing_notes = null,
              case_origin = null,
            } = one.past
            return {
              org_name: orgName(org),
              team_name: name ?? '',
              team_uid: one.team_uid,
              case_prefix: case_prefix ?? '',
              case_id: one.case_id,
              case_type: one.case_type!,
              state: one.state,
              subject: one.subject,
              case_origin,
              creator_name: nameOf(one.user_uid) ?? '',
              claimer_name: nameOf(one.claimed_by) ?? null,
              date_created: one.date_created,
              date_claimed,
              date_closed,
              closing_notes,
            }
          })
      }),
    })),

    'admin-user-activity': byStaff(world, everyLevel, () => ({
      data: [...world.accounts.keys()].map((uid) => {
        // adminUser is used here because it turns an empty email into null.
        const { email, first_name, last_name } = adminUser(world, uid)
        const [org] = orgsOf(uid)
        return {
          user_uid: uid,
          email,
          first_name,
          last_name,
          org_name: org ? orgName(org) : null,
          active_last_week: wasActive(world, uid, 7),
          active_last_month: wasActive(world, uid, 30),
        }
      }),
    })),

    // Here every organisation with pharmacists counts as a pharmacy.
    'admin-medadvisor-pharmacy-list': byStaff(world, everyLevel, () => ({
      data: [...world.orgs.values()].flatMap((org) => {
        const people = colleaguesIn(org)
        const pharmacists = people.filter((uid) => {
          const { profession } = world.people.get(uid)!
          // typeof null is also 'object', so the optional chaining is still needed after the first
          // test.
          return typeof profession === 'object' && profession?.label === 'Pharmacist'
        })
        if (!pharmacists.length) return []
        // Only the first location is exported. join writes undefined as empty text, so an
        // organisation without locations gets the address ', , '.
        const { label, suburb, postcode, state = '' } = org.record.locations?.[0] ?? {}
        return {
          date_created: beganAt(world, org.org_uid),
          org_uid: org.org_uid,
          org_name: orgName(org),
          address: [label, suburb, postcode].join(', '),
          state,
          members_count: people.length,
          pharmacy_members: pharmacists.length,
          medadvisor_reference_id: `MA-${org.org_uid.slice(0, 6)}`,
        }
      }),
    })),

    'admin-medadvisor-case-activity': byStaff(world, everyLevel, ({ case_type }: { case_type: string }) => ({
      data: [...world.cases.values()]
        .filter((one) => one.case_type === case_type && one.guest_uid)
        .map((one) => {
          const sender = adminUser(world, one.user_uid)
          const [org] = orgsOf(one.user_uid)
          // The filter above has already required a guest_uid; the default only satisfies the
          // type.
          const { case_contact: contact, guest_uid = '' } = one
          // The guest's own entry in the case's group holds the time of last reading. No group, no
          // entry or a time of 0 all end as null in the row.
          const reader = world.groups
            .get(one.group_uid)
            ?.members.find(({ user_uid }) => user_uid === guest_uid)
          return {
            case_sent: one.date_created,
            org_name: org ? orgName(org) : '',
            user_email: sender.email ?? '',
            first_name: sender.first_name,
            last_name: sender.last_name,
            case_subject: one.subject,
            pharmacy_states: (org?.record.locations ?? []).flatMap(({ state }) => state ?? []),
            receiver_name: nameOf(guest_uid) ?? '',
            receiver_email: contact?.email ?? null,
            receiver_mobile: contact?.mobile_phone_obj?.number ?? null,
            receiver_date_registered: beganAt(world, guest_uid),
            receiver_last_read: reader?.last_read || null,
          }
        }),
    })),

    'admin-orgs-counts': byStaff(world, everyLevel, (range: { startDate: number; endDate: number }) => {
      const { startDate, endDate } = range
      // A start or end of 0 is refused like a missing one.
      if (!startDate || !endDate) return { error: 'Please select a date range' }
      // Both ends belong to the range.
      const isNew = (time: number) => time >= startDate && time <= endDate
      return { data: [...world.orgs.values()].map((org) => countsOf(org, isNew)) }
    }),

    'admin-growth-data': byStaff(world, everyLevel, ({ timestamp }: { timestamp: number }) => ({
      data: networkAt(timestamp),
    })),
  }
}
