/*
 * Creates cases for staff and for guests, one record for each recipient and one conversation for
 * all of them. The two kinds of sender differ in their checks, in where subject and priority come
 * from and in the number of recipients; `createCase` picks the way once and then follows common
 * steps. Reasons for a refusal travel as text, and undefined means that the case may go. No record
 * is added until the checks have passed and a subject is there.
 */
import { randomUUID } from 'node:crypto'
import type { Envelope } from '../../src/core/protocol'
import type { CaseForm } from '../../src/core/protocol/cases'
import type { SandboxCase } from './case-records'
import { addCase, caseFor, openingOf, pushCases } from './case-records'
import { answerGuest, beginGuestCase, guestRefusal } from '../guest/guest-cases'
import { guestAt, inviteGuest } from '../guest/guests'
import { postMessage, postTeamMessage } from '../messages/message-records'
import { levelOf } from '../patients/patient-records'
import { isTeamMember } from '../teams/team-records'
import { individualTeam } from '../teams/teams'
import type { World } from '../world'

/** The largest number of teams and people that can share a case. */
const mostRecipients = 6

export const individualTeams = (world: World, user_uids: string[] = []) =>
  user_uids.map((uid) => individualTeam(world, uid).team_uid)

/** Posts a new case in the chat of its team. The team of a single person has no chat. */
export function announceCase(world: World, one: SandboxCase, by: string): void {
  // The body carries the case as `caseFor` gives it, so the record must exist before this is
  // called.
  const body = { type: 'NEW_CASE', case_key: one.case_key, case: caseFor(world, one) }
  if (!world.teams.get(one.team_uid)?.individual_uid) postTeamMessage(world, one.team_uid, by, body)
}

/** Gives the reason why these teams cannot get a case, or nothing if they can. */
export function recipientRefusal(world: World, team_uids: string[], alreadyThere = 0): string | undefined {
  if (!team_uids.length) return 'Please choose a team or a person'
  // `alreadyThere` counts recipients the case has before these: 5 and 1 more pass, 5 and 2 more do
  // not.
  if (team_uids.length + alreadyThere > mostRecipients) return `A case can go to ${mostRecipients} recipients`
  const teams = team_uids.map((uid) => world.teams.get(uid))
  const closed = teams.find((team) => !team || team.deleted)
  const gone = teams.find((team) => world.people.get(team?.individual_uid ?? '')?.deactivated)
  // An unknown uid leaves `closed` undefined, so the list is searched for undefined too, and the
  // text falls back to "This team".
  if (closed || teams.includes(undefined)) return `${closed?.name ?? 'This team'} does not exist any more`
  return gone && `${world.people.get(gone.individual_uid!)?.fullName} cannot be reached`
}

interface Created {
  data: { group_uid: string; team_uid: string; case_id: number }[]
  message: string
}

/**
 * Joins the single `user_uid` to `user_uids` and drops duplicates, so a person named in both gets
 * one case.
 */
function recipientsOf(world: World, { team_uids = [], user_uids = [], user_uid }: CaseForm): string[] {
  const people = user_uid ? [...user_uids, user_uid] : user_uids
  return [...new Set([...team_uids, ...individualTeams(world, people)])]
}

/** Gives the reason why the case cannot be sent, or nothing if it can. */
function refusal(world: World, form: CaseForm, me: string): string | undefined {
  const { user_uid, transient, patient_uid } = form
  // Comes first, so the checks below run only with a valid list of recipients.
  const refused = recipientRefusal(world, recipientsOf(world, form))
  if (refused) return refused
  const patient = world.patients.get(patient_uid ?? '')
  // An unknown patient gets the same answer as one the user has no level for.
  if (patient_uid && !(patient && levelOf(world, patient, me)))
    return 'You no longer have access to this patient'
  // A case to `user_uid` or to a guest is sent on behalf of a team, which must allow that.
  const sender = world.teams.get(form.team_uids?.[0] ?? '')
  // The sender is the first of `team_uids`. It must exist, allow outbound cases and have the user
  // as a member; without any team the case is refused.
  if ((user_uid || transient) && !(sender?.allow_outbound_cases && isTeamMember(world, sender.team_uid, me)))
    return 'This team does not send cases to others'
  return undefined
}

/** Creates one case for each recipient, all with the same conversation. */
export function createCase(world: World, form: CaseForm, me: string): Envelope<never> | Created {
  const { transient, message = null, patient_uid, category_uid } = form
  // Either sign is enough: a type such as `GUEST_INBOUND`, or an account marked as guest.
  const isFromGuest = !!(form.case_type?.endsWith('INBOUND') || world.people.get(me)?.is_guest)
  const refused = isFromGuest ? guestRefusal(world, form) : refusal(world, form, me)
  if (refused) return { error: refused }
  // For a guest, `beginGuestCase` supplies the subject, which is why the subject is checked only
  // after this step.
  const { subject, ...beginning } = isFromGuest
    ? beginGuestCase(world, form, me)
    : { subject: form.subject, priority: form.priority ?? 'NORMAL' }
  if (!subject?.trim()) return { error: 'Please enter a subject' }

  const group_uid = randomUUID()
  // The order of the spreads matters: fields in `beginning` replace those above it, while patient,
  // category and type below it win over `beginning`.
  const record = {
    group_uid,
    user_uid: me,
    subject,
    message,
    ...beginning,
    patient_uid,
    category_uid,
    case_type: transient ? 'GUEST_OUTBOUND' : (form.case_type ?? 'STANDARD'),
    ...(transient && { case_contact: transient, guest_uid: guestAt(world, transient) }),
  } as const
  // A guest's case goes to the first team only, whatever else the form lists.
  const recipients = isFromGuest ? form.team_uids!.slice(0, 1) : recipientsOf(world, form)
  const created = recipients.map((team_uid) =>
    addCase(world, { ...record, team_uid, past: { case_origin: form.case_origin } }),
  )
  // The conversation opens with a message built from the first record, since all records share the
  // text. The notice shows the subject if the message is null or empty.
  postMessage(world, group_uid, me, openingOf(created[0]!), { notice: message || subject })
  for (const one of created) announceCase(world, one, me)
  // One invitation from the first record, however many recipients there are.
  if (transient) inviteGuest(world, created[0]!)
  if (isFromGuest) answerGuest(world, form, group_uid)
  // Comes last, after the steps that add to the conversation.
  pushCases(world, group_uid)

  const names = recipients.map((uid) => world.teams.get(uid)!.name?.replace('Individual Team - ', ''))
  return {
    data: created.map(({ team_uid, case_id }) => ({ group_uid, team_uid, case_id })),
    message: `Case sent to ${names.join(', ')}`,
  }
}
