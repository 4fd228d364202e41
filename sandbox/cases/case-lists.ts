/*
 * Answers questions about the stored cases: which are unread, which belong on a page of a list,
 * and what the figures of a team are. Nothing here changes a case; each call filters `world.cases`
 * afresh. Lists take the path from `findCases` through `page`, where `matches` filters and
 * `inOrder` sorts before the page is cut. A claim counts as the user's own only if it was made
 * from the team that has the case.
 */
import type { CaseFilters, CaseObjsQuery, CaseSort, TeamCasesQuery } from '../../src/core/protocol/cases'
import type { CaseMetrics, CaseMetricsFilters } from '../../src/core/protocol/teams'
import type { Unreads } from '../../src/core/protocol/unreads'
import type { CaseRecord } from '../../src/core/records/cases'
import type { SandboxCase } from './case-records'
import { caseFor, isGone, maySee } from './case-records'
import { isUnread } from '../messages/message-records'
import { isTeamMember, teamsOf } from '../teams/team-records'
import type { World } from '../world'

const isOwnTeam = (world: World, one: SandboxCase, uid: string) =>
  world.teams.get(one.team_uid)?.individual_uid === uid

/**
 * A request that is no longer active does not count.
 */
const asksFor = (one: SandboxCase, uid: string) =>
  one.actionables.some((actionable) => actionable.active && actionable.user_uid === uid)

/** Gives the cases with unread messages, grouped as in the user's menus. */
export function unreadCases(world: World, uid: string): Pick<Unreads, 'cases' | 'teamCases'> {
  const unread = [...world.cases.values()].filter(
    (one) => !isGone(world, one) && isUnread(world, one.group_uid, uid),
  )
  const isGuest = !!world.people.get(uid)?.is_guest
  // A guest also finds the cases here that were sent to them, known by `guest_uid`.
  const sent = unread.filter((one) => one.user_uid === uid || (isGuest && one.guest_uid === uid))
  // A case of one's own is never received, even if it went to a team one belongs to.
  const received = unread.filter((one) => one.user_uid !== uid && isTeamMember(world, one.team_uid, uid))
  const mine = received.filter((one) => one.claimed_by === uid && one.claimed_from_team === one.team_uid)
  // Claimed ones are left out, so that a case is in either `mine` or `toMe`.
  const toMe = received.filter((one) => isOwnTeam(world, one, uid) && !mine.includes(one))

  // A case sent to three teams is three records with one conversation: `groups` gives one id for
  // it, `keys` gives three.
  const groups = (cases: SandboxCase[]) => [...new Set(cases.map((one) => one.group_uid))]
  const keys = (cases: SandboxCase[]) => cases.map((one) => one.case_key)
  return {
    cases: {
      all: groups(sent),
      claimed: groups(sent.filter((one) => one.claimed_by)),
      unclaimed: groups(sent.filter((one) => !one.claimed_by)),
      guest: isGuest ? groups(sent) : [],
      incoming: groups([...mine, ...toMe]),
      incomingMyCases: keys(mine),
      incomingSendToMe: groups(toMe),
    },
    teamCases: {
      all: keys(received),
      claimed: keys(mine),
      to_action: keys(received.filter((one) => asksFor(one, uid))),
    },
  }
}

/**
 * Number 42 is searchable as the team's prefix with `0042`; numbers above 9999 keep all digits.
 * `join` turns a missing message or claimer into nothing.
 */
function searchable(world: World, one: SandboxCase): string {
  const names = [one.user_uid, one.claimed_by].map((uid) => world.people.get(uid ?? '')?.fullName)
  const number = `${world.teams.get(one.team_uid)?.case_prefix}${String(one.case_id).padStart(4, '0')}`
  const labels = one.labels.map(({ label }) => label)
  return [one.subject, one.message, number, ...names, ...labels].join(' ').toLowerCase()
}

function matches(world: World, one: SandboxCase, filters: CaseFilters, uid: string): boolean {
  const { state, claimed, claimedByUser, claimedByOtherUser, unread, label, category_uid } = filters
  const isMine = one.claimed_by === uid && one.claimed_from_team === one.team_uid
  // All words must occur, in whatever order. A space at the end yields an empty word, which is
  // found in every text and does no harm.
  const words = (filters.searchString ?? '').toLowerCase().split(/\s+/)
  // A filter that is not set lets everything pass. `claimed` is compared with undefined because
  // false is a request too: only unclaimed cases. `claimedByOtherUser` also finds the user's own
  // claims made from another team.
  return (
    (!state?.length || state.includes(one.state)) &&
    (claimed === undefined || claimed === !!one.claimed_by) &&
    (!claimedByUser || isMine) &&
    (!claimedByOtherUser || (!!one.claimed_by && !isMine)) &&
    (!unread || isUnread(world, one.group_uid, uid)) &&
    (!label || one.labels.some((known) => known.label === label)) &&
    (!category_uid || one.category_uid === category_uid) &&
    (!filters.searchString || words.every((word) => searchable(world, one).includes(word)))
  )
}

/**
 * Sorts the given array in place, so callers should pass one of their own, as `page` does.
 */
function inOrder(cases: Partial<CaseRecord>[], { by, order }: CaseSort): Partial<CaseRecord>[] {
  const sign = order === 'ASC' ? 1 : -1
  // A missing value counts as 0. Equal values give 0, which is falsy, so the second part decides:
  // newest first, in both orders.
  return cases.sort(
    (a, b) => sign * ((a[by] ?? 0) - (b[by] ?? 0)) || (b.date_created ?? 0) - (a.date_created ?? 0),
  )
}

function page(world: World, query: TeamCasesQuery, uid: string) {
  const { team_uid, filters = {}, sort = { by: 'date_created', order: 'DESC' }, paging } = query
  // Without a `team_uid` the list covers all teams of the user.
  const teams = new Set(team_uid ? [team_uid] : teamsOf(world, uid).map((team) => team.team_uid))
  const found = [...world.cases.values()].filter((one) => {
    // Membership is tested here as well, because `team_uid` comes from the query as it is.
    const isListed = teams.has(one.team_uid) && isTeamMember(world, one.team_uid, uid)
    // Brings in cases the user has claimed, also from teams outside the list.
    const isClaimedElsewhere = filters.teamOrclaimd && one.claimed_by === uid
    return !isGone(world, one) && (isListed || isClaimedElsewhere) && matches(world, one, filters, uid)
  })
  const sorted = inOrder(
    found.map((one) => caseFor(world, one)),
    sort,
  )
  const { case_key } = filters.olderThan ?? {}
  // An offset wins, even 0. Otherwise the page starts after the `olderThan` case: found at index
  // 19, it starts at 20. If that case is not in the list, -1 + 1 gives 0 and the list starts from
  // the top.
  const from = paging?.offset ?? sorted.findIndex((one) => one.case_key === case_key) + 1
  const end = from + (paging?.limit ?? 20)
  // From 20 with the usual limit, `end` is 40: 45 cases leave more to load, 40 do not.
  return { data: sorted.slice(from, end), hasMore: end < sorted.length }
}

/** Gives single cases, all cases of a team in one state, or a page of a list. */
export function findCases(world: World, query: CaseObjsQuery, uid: string) {
  if ('case_keys' in query) {
    // Unknown keys vanish, since `flatMap` flattens the empty list; the others keep the order of
    // the query.
    const known = query.case_keys.flatMap((key) => world.cases.get(key) ?? [])
    return { data: known.filter((one) => maySee(world, one, uid)).map((one) => caseFor(world, one)) }
  }
  if ('state' in query) {
    const { team_uid, state } = query
    // The infinite limit puts all cases on one page, and `hasMore` is false.
    return page(world, { team_uid, filters: { state: [state] }, paging: { offset: 0, limit: Infinity } }, uid)
  }
  return page(world, query, uid)
}

export function caseMetrics(world: World, team_uid: string, filters: CaseMetricsFilters): CaseMetrics[] {
  // Both dates are inclusive, and a missing one or 0 leaves that side open. A case without a type
  // counts as STANDARD.
  const { caseTypes, startDate, endDate } = filters
  const nameOf = (uid: string | null) => world.people.get(uid ?? '')?.fullName
  return [...world.cases.values()]
    .filter(
      (one) =>
        one.team_uid === team_uid &&
        caseTypes.includes(one.case_type ?? 'STANDARD') &&
        one.date_created >= (startDate || 0) &&
        one.date_created <= (endDate || Infinity),
    )
    .map((one) => {
      const creator = world.people.get(one.user_uid)
      // `last_change` below takes the latest stage reached: closing, else claim, else creation.
      const { date_claimed = null, date_closed = null, closing_notes = null } = one.past
      return {
        case_id: one.case_id,
        state: one.state,
        subject: one.subject,
        priority: one.priority ?? 'NORMAL',
        guest_name: creator?.is_guest
          ? { first_name: creator.first_name, last_name: creator.last_name }
          : null,
        creator_name: creator?.fullName ?? '',
        claimer_name: nameOf(one.claimed_by) ?? null,
        last_change: date_closed ?? date_claimed ?? one.date_created,
        date_created: one.date_created,
        date_claimed,
        date_closed,
        closing_notes,
        labels: one.labels.map(({ label }) => label),
        identifiers: one.identifiers.map(({ label, value, type }) => ({ label, value, type })),
      }
    })
}
