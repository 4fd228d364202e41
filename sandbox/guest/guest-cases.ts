/*
 * Decides whether a guest may open a case with a team, and supplies the first contents and the
 * automatic reply of that case. `guestRefusal` has to come first: the other two take for granted
 * that the form names a known team. The category chosen in the form can shape the subject, the
 * priority and the reply.
 */
import type { CaseForm } from '../../src/core/protocol/cases'
import type { Identifier } from '../../src/core/records/identifiers'
import type { KnownTeam } from '../../src/core/records/teams'
import type { SandboxCase } from '../cases/case-records'
import { teamRegion } from './guests'
import { postFromTeam } from '../messages/message-records'
import { hereIs } from '../places'
import type { World } from '../world'

type Beginning = Pick<SandboxCase, 'subject' | 'priority' | 'identifiers' | 'actionables'>

/**
 * A deleted category counts as not chosen, so the subject, for instance, falls back to "New chat"
 * if the form has none.
 */
const categoryOf = (team: KnownTeam, { category_uid }: CaseForm) =>
  team.case_categories.find((known) => known.category_uid === category_uid && !known.deleted)

/** Gives the reason why a guest cannot write to this team, or nothing if they can. */
export function guestRefusal(world: World, form: CaseForm): string | undefined {
  // Only the first team of the form counts.
  const team = world.teams.get(form.team_uids?.[0] ?? '')
  // Teams allow patients and other guests separately, and the case type decides which permission
  // is needed.
  const isPatient = form.case_type === 'GUEST_PATIENT_INBOUND'
  if (!team || team.deleted || !(isPatient ? team.allow_patient_cases : team.allow_guest_cases))
    return 'This team does not take new chats'
  return teamRegion(world, team) === hereIs(world) ? undefined : 'This team is served in another region.'
}

/**
 * Gives the beginning of a guest's case: the subject from the category, the identifiers from the team's
 * template.
 */
export function beginGuestCase(world: World, form: CaseForm, me: string): Beginning {
  const team = world.teams.get(form.team_uids![0]!)!
  const { first_name, last_name } = world.people.get(me)!
  const category = categoryOf(team, form)
  // The team's setting picks the template here, not the case type of the form.
  const template = team.case_identifiers?.[team.allow_patient_cases ? 'patient' : 'guest'] ?? []
  const identifiers = template.map((entry): Identifier => {
    // Each entry is copied, so that the guest's name and later answers do not end up in the team's
    // template.
    const isOwnName = entry.name === 'Name - Registered User' || entry.prefill
    return isOwnName ? { ...entry, value: { first_name, last_name } } : { ...entry }
  })
  // Runs after the names are filled in, so the guest is not asked for them again. If nothing is
  // left to ask, the case starts without an action.
  const asked = identifiers.filter(({ autoask, value }) => autoask && !value).map(({ uid }) => uid!)
  const date_modified = world.now()
  return {
    subject: form.subject || category?.category || 'New chat',
    priority: category?.priority ?? form.priority ?? 'NORMAL',
    identifiers,
    actionables: asked.length
      ? [{ user_uid: me, label: 'ASK_IDENTIFIERS', meta: { data: asked }, active: true, date_modified }]
      : [],
  }
}

/** Posts the team's automatic reply, which a category may replace with its own. */
export function answerGuest(world: World, form: CaseForm, group_uid: string): void {
  const team = world.teams.get(form.team_uids![0]!)!
  const category = categoryOf(team, form)
  // The category's text needs both its switch and some content; otherwise the team's reply is
  // used, and if that is empty too, nothing is posted.
  const message = (category?.custom_response && category.custom_response_message) || team.auto_reply_message
  if (message) postFromTeam(world, group_uid, team.team_uid, message)
}
