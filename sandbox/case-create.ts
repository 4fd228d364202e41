/*
 * Sends a new case to several teams and people at once: one record for each recipient, all tied to
 * one conversation by a common `group_uid`. People are first turned into their individual teams,
 * so the later steps handle team ids only. `createCase` makes all its checks before it adds the
 * first record, so a refused form leaves no case behind. After that come the conversation, the
 * news in the team chats and the push, in this order.
 */
import { randomUUID } from 'node:crypto'
import type { Envelope } from '../src/core/protocol'
import type { CaseForm } from '../src/core/protocol/cases'
import type { SandboxCase } from './case-records'
import { addCase, caseFor, pushCases } from './case-records'
import { guestAt } from './guests'
import { openCaseGroup, postMessage, postTeamMessage, pushGroup } from './message-records'
import { levelOf } from './patient-records'
import { isTeamMember } from './team-records'
import { individualTeam } from './teams'
import type { World } from './world'

/** More teams and people cannot share one case. */
const mostRecipients = 6

export const individualTeams = (world: World, user_uids: string[] = []) =>
  user_uids.map((uid) => individualTeam(world, uid).team_uid)

/** Tells a team in its chat that it has a new case. */
export function announceCase(world: World, one: SandboxCase, by: string): void {
  const body = { type: 'NEW_CASE', case_key: one.case_key, case: caseFor(world, one) }
  // A team with `individual_uid` stands for one person and gets no chat message.
  if (!world.teams.get(one.team_uid)?.individual_uid) postTeamMessage(world, one.team_uid, by, body)
}

/** Why these teams cannot get a case, if so. */
export function recipientRefusal(world: World, team_uids: string[], alreadyThere = 0): string | undefined {
  if (!team_uids.length) return 'Please choose a team or a person'
  // With 4 recipients already there, 2 more make 6 and pass; 3 more are refused.
  if (team_uids.length + alreadyThere > mostRecipients) return `A case can go to ${mostRecipients} recipients`
  const teams = team_uids.map((uid) => world.teams.get(uid))
  const closed = teams.find((team) => !team || team.deleted)
  const gone = teams.find((team) => world.people.get(team?.individual_uid ?? '')?.deactivated)
  // `find` gives undefined both for "no such team" and for an unknown uid, so `closed` alone would
  // miss the unknown one; `includes` catches it.
  if (closed || teams.includes(undefined)) return `${closed?.name ?? 'This team'} does not exist any more`
  return gone && `${world.people.get(gone.individual_uid!)?.fullName} cannot be reached`
}

/** One case for each recipient, all with one conversation. */
export function createCase(world: World, form: CaseForm, me: string): Envelope<never> | Created {
  const { subject, message = null, priority = 'NORMAL', case_type = 'STANDARD', patient_uid } = form
  const { user_uid, transient, category_uid, team_uids = [] } = form
  // The set drops a recipient chosen twice, who would otherwise get two cases. Teams stay in front
  // of people.
  const recipients = [
    ...new Set([
      ...team_uids,
      ...individualTeams(world, [...(form.user_uids ?? []), ...(user_uid ? [user_uid] : [])]),
    ]),
  ]
  if (!subject?.trim()) return { error: 'Please enter a subject' }
  const refused = recipientRefusal(world, recipients)
  if (refused) return { error: refused }
  const patient = patient_uid && world.patients.get(patient_uid)
  if (patient_uid && !(patient && levelOf(world, patient, me)))
    return { error: 'You no longer have access to this patient' }

  // On behalf of a team the case goes to somebody outside it.
  const isOutbound = !!(user_uid || transient)
  // Only the first of `team_uids` counts as the sender.
  const sender = world.teams.get(team_uids[0] ?? '')
  if (isOutbound && !(sender?.allow_outbound_cases && isTeamMember(world, sender.team_uid, me)))
    return { error: 'This team does not send cases to others' }

  const group_uid = randomUUID()
  const created = recipients.map((team_uid) =>
    addCase(world, {
      group_uid,
      user_uid: me,
      subject,
      message,
      priority,
      team_uid,
      patient_uid,
      category_uid,
      case_type: transient ? 'GUEST_OUTBOUND' : case_type,
      ...(transient && { case_contact: transient, guest_uid: guestAt(world, transient) }),
    }),
  )
  const group = openCaseGroup(world, group_uid)
  // Without a message nothing is posted, so the group itself has to be pushed.
  if (message) postMessage(world, group_uid, me, { message })
  else pushGroup(world, group)
  for (const one of created) announceCase(world, one, me)
  pushCases(world, group_uid)

  // `recipientRefusal` has turned away unknown uids, so each lookup finds a team.
  const names = recipients.map((uid) => world.teams.get(uid)!.name?.replace('Individual Team - ', ''))
  return {
    data: created.map(({ team_uid, case_id }) => ({ group_uid, team_uid, case_id })),
    message: `Case sent to ${names.join(', ')}`,
  }
}

interface Created {
  data: { group_uid: string; team_uid: string; case_id: number }[]
  message: string
}
