/*
 * Answers the requests of clients about cases. Most handlers go through inCase, which finds the
 * case by team and number and checks access; the others check for themselves. A handler changes
 * the records in the world, writes a log if the event belongs in the conversation, and then
 * pushes. That order matters, because a pushed case carries the time of the last message. Claim
 * and state are written to every case of the conversation, labels and actionables to one team's
 * case.
 */
import type { Envelope } from '../../src/core/protocol'
import type { CaseRequests } from '../../src/core/protocol/cases'
import type { Actionable } from '../../src/core/records/cases'
import { hasFeature } from '../account/accounts'
import { announceCase, createCase, individualTeams, recipientRefusal } from './case-create'
import { findCases } from './case-lists'
import type { SandboxCase } from './case-records'
import {
  addCase,
  caseFor,
  casePeople,
  isGone,
  casesOf,
  claim,
  logCase,
  maySee,
  pushCases,
} from './case-records'
import { openCaseGroup, pushGroup } from '../messages/group-records'
import { notify, postMessage } from '../messages/message-records'
import { isColleague } from '../orgs/org-records'
import { watchReaders } from '../patients/patient-records'
import { isTeamMember, labelsOf, teamMembers } from '../teams/team-records'
import type { Asker, Handlers, World } from '../world'

/**
 * The first two maps hold the same objects, so a change through one shows in the other. A removed
 * case stays in both, marked as deleted, because its creator can still forward it.
 */
export interface CasesWorld {
  /** By case key. */
  cases: Map<string, SandboxCase>
  /** By group uid, including the cases that their team no longer has. */
  casesByGroup: Map<string, SandboxCase[]>
  /** The last case number of each team, by team uid. */
  lastCaseIds: Map<string, number>
}

type InCase = { team_uid: string; case_id: number }

/**
 * Also the answer when the user may not see the case, so it does not reveal that the case exists.
 */
const missing = { error: 'Case not found' }
/**
 * In milliseconds.
 */
const sameMoment = 2000
const closed = { error: 'This case is closed' }

/** Whether both are the same actionable. The client sends a changed one with its old date. */
const sameActionable = (a: Actionable, b: Actionable) =>
  a.user_uid === b.user_uid && a.label === b.label && a.date_modified === b.date_modified

export const casesHandlers = (world: World): Handlers<CaseRequests> => {
  /**
   * Wraps a handler so that it refuses users who are not in the team or, without `teamOnly`, may not see the
   * case.
   */
  const inCase =
    <P extends InCase, R extends object>(
      act: (one: SandboxCase, payload: P, me: string) => R | void,
      teamOnly = true,
    ) =>
    (payload: P, { uid }: Asker): R | Envelope<never> => {
      const one = world.cases.get(`${payload.team_uid}:${payload.case_id}`)
      const isAllowed = one && (teamOnly ? isTeamMember(world, one.team_uid, uid) : maySee(world, one, uid))
      // A case that is gone is refused even to its creator, who would pass maySee.
      if (!isAllowed || isGone(world, one)) return missing
      // Handlers that only push return nothing, which the client gets as an empty object.
      return act(one, payload, uid) ?? {}
    }

  /** Gives a date that no other actionable of the case has, because the date identifies it. */
  const dateFor = (one: SandboxCase) =>
    Math.max(world.now(), ...one.actionables.map((known) => known.date_modified + 1))

  const setLabels = (one: SandboxCase, labels: SandboxCase['labels']) => {
    const { team_uid } = one
    // Touches this team's case only; other teams in the conversation have their own labels.
    one.labels = labels
    const inTeam = { team_uid, labels: labelsOf(world, team_uid) }
    world.push(teamMembers(world, team_uid), 'team-labels-update', inTeam)
    pushCases(world, one.group_uid)
  }

  return {
    'get-case-objs': (query, me) => findCases(world, query, me.uid),

    'team-create-case': (form, me) => createCase(world, form, me.uid),

    'team-claim-case': inCase((one, _, me) => {
      if (one.state === 'CLOSED') return closed
      // The time counts from the push: told at 10 000, a claim by somebody else at 11 500 is
      // refused and one at 12 000 goes through. Before the push `claim_told` is infinity, so the
      // difference is below the limit as well.
      const { claimed_by, past } = one
      // Refuses a claim within two seconds after another one, because the user has not seen that one yet.
      // Later the client asks whether to take the case over.
      if (claimed_by && claimed_by !== me && world.now() - (past.claim_told ?? 0) < sameMoment)
        return { error: `${world.people.get(claimed_by)?.fullName} has claimed this case` }
      claim(world, one, me)
      logCase(world, one, me, 'CLAIM_CASE', 'claimed the case')
      return pushCases(world, one.group_uid)
    }),
    'team-abandon-case': inCase((one, _, me) => {
      if (one.state === 'CLOSED') return closed
      if (one.claimed_by !== me) return { error: 'You have not claimed this case' }
      // `date_claimed` stays in `past`, as claim only writes it for a new claimer.
      claim(world, one, null)
      logCase(world, one, me, 'ABANDON_CASE', 'abandoned the case')
      return pushCases(world, one.group_uid)
    }),
    'team-change-case-state': inCase((one, { state, meta }, me) => {
      // The creator may close without being in the team, which is why this handler is wrapped with
      // `false`. Reopening below does need the team.
      if (state === 'CLOSED' && ![one.user_uid, one.claimed_by].includes(me))
        return { error: 'Claim the case before you close it' }
      if (state === 'OPEN' && !isTeamMember(world, one.team_uid, me)) return missing
      for (const shared of casesOf(world, one.group_uid)) {
        shared.state = state
        shared.state_since = world.now()
        // Reopening leaves the old closing date and notes until the case is closed again.
        if (state === 'CLOSED')
          Object.assign(shared.past, { date_closed: world.now(), closing_notes: meta?.closing_note })
      }
      logCase(
        world,
        one,
        me,
        'CASE_STATE_CHANGE',
        state === 'CLOSED' ? 'closed the case' : 'reopened the case',
      )
      return pushCases(world, one.group_uid)
    }, false),

    // The creator may also forward a case that no team has any more.
    'team-share-case': ({ team_uid, case_id, new_team_uids, new_user_uids }, me) => {
      // Does not use inCase, which would refuse a case that is gone.
      const one = world.cases.get(`${team_uid}:${case_id}`)
      if (!one || !maySee(world, one, me.uid)) return missing
      // A team that removed the case is not in this list, so it can get the case again, under a
      // new number.
      const known = casesOf(world, one.group_uid).map((shared) => shared.team_uid)
      const wanted = [...new Set([...new_team_uids, ...individualTeams(world, new_user_uids)])]
      const added = wanted.filter((uid) => !known.includes(uid))
      // Comes before the first addCase, so a refusal leaves no team with the case while others
      // lack it.
      const refused = recipientRefusal(world, added, known.length)
      if (refused) return { error: refused }
      // Without number, key and labels, addCase starts these afresh for the new team;
      // conversation, claim and state carry over. `past` is copied for each case, so that later
      // changes to one do not reach the others.
      const { past, labels: _labels, case_id: _id, case_key: _key, ...shared } = one
      for (const team_uid of added) {
        // The original may be deleted, and the copy must not inherit that.
        const record = { ...shared, case_type: 'STANDARD' as const, deleted: false, team_uid }
        announceCase(world, addCase(world, { ...record, past: { ...past } }), me.uid)
      }
      pushGroup(world, openCaseGroup(world, one.group_uid))
      pushCases(world, one.group_uid)
      return {}
    },
    'team-remove-case': ({ team_uid, group_uid }, me) => {
      const one = casesOf(world, group_uid).find((shared) => shared.team_uid === team_uid)
      if (!one || !maySee(world, one, me.uid)) return missing
      // Must come before the deletion, because logCase skips the chat of a team that no longer has
      // the case.
      logCase(world, one, me.uid, 'CASE_REMOVED', 'removed the case from the team')
      // Collected while the team still counts; afterwards casePeople would leave out its members,
      // and they would not hear of the removal.
      const people = casePeople(world, group_uid)
      const patient = world.patients.get(one.patient_uid ?? '')
      const tellFormerReaders = patient && watchReaders(world, patient)
      one.deleted = true
      tellFormerReaders?.()
      // Sent separately, because pushCases leaves out cases that are gone.
      world.push(people, 'case-push', caseFor(world, one))
      pushGroup(world, openCaseGroup(world, group_uid))
      pushCases(world, group_uid, people)
      return {}
    },

    'team-case-create-actionable': inCase((one, { actionable }) => {
      // The date serves as identity, so it is made unique: if the case has an actionable dated
      // 5000 and it is 5000 now, this one gets 5001.
      const added = { ...actionable, active: true, date_modified: dateFor(one) }
      // Sets a new array instead of pushing, because cases made by sharing start out with the same
      // array.
      one.actionables = [...one.actionables, added]
      pushCases(world, one.group_uid)
      notify(world, [added.user_uid], {
        title: one.subject,
        body: added.label === 'ASK_IDENTIFIERS' ? 'You are asked for details' : 'You were mentioned',
        data: {
          type: added.label === 'ASK_IDENTIFIERS' ? 'case-actionable:ASK_IDENTIFIERS' : 'case-actionable',
          team_uid: one.team_uid,
          case_id: one.case_id,
          group_uid: one.group_uid,
        },
      })
    }),
    'team-case-edit-actionable': inCase((one, { actionable, logMessage }, me) => {
      // Every edit gives a new date, so an edit based on an older copy finds nothing and is
      // refused.
      const index = one.actionables.findIndex((known) => sameActionable(known, actionable))
      if (index < 0) return { error: 'This has changed meanwhile' }
      one.actionables = one.actionables.with(index, { ...actionable, date_modified: dateFor(one) })
      if (logMessage) postMessage(world, one.group_uid, me, { logs: [logMessage] })
      return pushCases(world, one.group_uid)
    }, false),
    'team-case-users-with-access': inCase((one, { org_uid }) => {
      const org = world.orgs.get(org_uid ?? '')
      const people = casePeople(world, one.group_uid)
      // An unknown organisation gives an empty list, not everybody.
      return { data: org_uid ? people.filter((uid) => org && isColleague(org, uid)) : people }
    }),

    'team-case-add-label': inCase((one, { label }) => {
      const known = world.teamLabels.get(one.team_uid) ?? []
      // Reuses the team's entry, so that its flags come along. A new label is added to the team's
      // list first.
      const entry = known.find((other) => other.label === label) ?? { label }
      if (!known.includes(entry)) world.teamLabels.set(one.team_uid, [...known, entry])
      // Adding a label twice moves it to the end and does not double it.
      setLabels(one, [...one.labels.filter((other) => other.label !== label), entry])
    }),
    'team-case-remove-label': inCase((one, { label }) => {
      if (one.labels.find((entry) => entry.label === label)?.flags?.includes('locked'))
        return { error: 'This label is locked' }
      return setLabels(
        one,
        one.labels.filter((entry) => entry.label !== label),
      )
    }),

    'ai-case-summary': ({ group_uid, team_uid }, me) => {
      const cases = casesOf(world, group_uid)
      // Falls back to the first case that a team still has in this conversation.
      const one = cases.find((shared) => shared.team_uid === team_uid) ?? cases[0]
      if (!one || !maySee(world, one, me.uid)) return missing
      // The feature is looked up for the organisation of the case's team.
      if (!hasFeature(world, me.uid, 'AI_CASE_SUMMARY', world.teams.get(one.team_uid)?.org_uid))
        return { error: 'Summaries are not switched on for your organisation' }
      const claimer = world.people.get(one.claimed_by ?? '')?.fullName ?? 'Nobody'
      // Joined from subject, message and claimer; an unclaimed case ends with 'Nobody took care of
      // it.'
      return { data: { summary: `${one.subject}. ${one.message ?? ''} ${claimer} took care of it.` } }
    },
  }
}
