/*
 * Moves patients between carers and changes who has access to them. A referral or handover marks
 * the sub of each person asked as pending and remembers the earlier level. Accepting, declining,
 * cancelling or replacing the request then settles those pending subs. Referral and handover share
 * the same functions and differ in the Pending kind passed in. Level changes go through setLevel,
 * except in ask, which has to keep the earlier level for release to restore.
 */
import type { Handover, PatientRequests, Referral } from '../../src/core/protocol/patients'
import type { PatientLevel } from '../../src/core/records/patients'
import type { SandboxPatient, SandboxSub } from './patient-records'
import {
  addLog,
  byCarer,
  byReader,
  changePatient,
  giveAccess,
  levelOf,
  providerOf,
  subOf,
  watchReaders,
} from './patient-records'
import { userToken } from '../account/people'
import { notify } from '../messages/message-records'
import type { Handlers, World } from '../world'

/**
 * Picks requests by the pattern of their names. The string part may be empty, so refer-patient
 * matches as well as edit-refer-patient.
 */
type CareRequests = Pick<
  PatientRequests,
  Extract<keyof PatientRequests, `patient-${string}` | `${string}refer-patient` | `${string}handover-patient`>
>
/**
 * These four match the pattern too, but change only the asker's own sub and are answered along
 * with the patient list.
 */
type Care = Omit<
  CareRequests,
  'patient-archive' | 'patient-restore' | 'patient-add-tag' | 'patient-remove-tag'
>

type Pending = 'PENDING_REFERRAL' | 'PENDING_HANDOVER'

/**
 * Used in log texts, error messages and notifications, and as the token at the start of a
 * request's note.
 */
const words = { PENDING_REFERRAL: 'referral', PENDING_HANDOVER: 'handover' }

/**
 * Clears previous_level and meta as well, so nothing of a settled request stays on the sub. Code
 * that needs the previous level has to read it before this call, as release does in its argument.
 */
function setLevel(world: World, sub: SandboxSub, level: PatientLevel) {
  Object.assign(sub, { level, level_since: world.now(), previous_level: null, meta: undefined })
}

/** Ends a request to take over the patient: the user gets back the previous level of access. */
const release = (world: World, sub: SandboxSub) => setLevel(world, sub, sub.previous_level ?? 'REMOVED')

/**
 * Returns a new array, so callers can release the subs while they go through it.
 */
const pendingSubs = (patient: SandboxPatient, kind: Pending) =>
  patient.subs.filter((sub) => sub.level === kind)

const logAccess = (world: World, patient: SandboxPatient, by: string, text: string) =>
  addLog(world, patient, by, { log_level: 'is-user', body: { note: `${userToken(by)} ${text}` } })

/** Asks users to take over the patient. */
function ask(
  world: World,
  patient: SandboxPatient,
  by: string,
  kind: Pending,
  uids: string[],
  { priority, notes }: Pick<Referral | Handover, 'priority' | 'notes'>,
) {
  for (const uid of uids) {
    // Has to be read before giveAccess, which may create the sub or change its level.
    const before = subOf(patient, uid)?.level
    giveAccess(world, patient, [uid])
    const sub = subOf(patient, uid)!
    // Asking someone again keeps the first previous_level. If VIEW_EXTRA became PENDING_REFERRAL
    // and the referral is sent once more, saving again would store PENDING_REFERRAL, and release
    // could no longer give VIEW_EXTRA back.
    if (before !== kind) Object.assign(sub, { previous_level: before ?? null, level_since: world.now() })
    // Priority and notes are replaced each time, so an edited request shows its latest details.
    Object.assign(sub, { level: kind, meta: { priority, notes: notes ?? null } })
  }
  const word = words[kind]
  logAccess(world, patient, by, `sent a ${word} to ${uids.map(userToken).join(', ')}`)
  if (notes) {
    // The note starts with the kind and priority in braces, for example {referral:NORMAL} followed
    // by the text.
    const note = `{${word}:${priority}} ${notes}`
    addLog(world, patient, by, { log_level: 'is-note', user_uid: by, body: { note } })
  }
  const sender = world.people.get(by)?.fullName
  notify(world, uids, {
    title: `${patient.card.first_name} ${patient.card.last_name}`,
    body: `${sender} sent you a ${word}`,
    data: { type: 'patient-update', patient_uid: patient.patient_uid },
  })
}

/** Asks these users instead of those of an earlier request. */
function askInstead(...[world, patient, by, kind, uids, details]: Parameters<typeof ask>) {
  // Only people missing from the new list are released. If A and B were asked and the new list is
  // B and C, A gets the earlier level back, B stays pending and C is added.
  for (const sub of pendingSubs(patient, kind)) if (!uids.includes(sub.user_uid)) release(world, sub)
  ask(world, patient, by, kind, uids, details)
}

/** Gives the reason why these users cannot be asked, or nothing if they can. */
function refusal(world: World, uids: string[], by: string) {
  // The checks cover the whole list, so one person who cannot be asked stops the request for
  // everyone.
  if (!uids.length) return { error: 'Please choose who should take the patient over' }
  if (uids.includes(by)) return { error: 'You are the primary carer of this patient' }
  // Someone unknown gives undefined here, which also differs from false, so unknown and
  // deactivated people are both refused.
  const gone = uids.find((uid) => world.people.get(uid)?.deactivated !== false)
  return gone
    ? { error: `${world.people.get(gone)?.fullName ?? 'This person'} cannot be reached` }
    : undefined
}

/**
 * Sends a referral, and sets the provider number on the card if one was chosen. The choice "none" removes it.
 */
const refer = (world: World, send: typeof ask) =>
  byCarer(world, (patient, { referralObj }: { patient_uid: string; referralObj: Referral }, me) => {
    const { user_uids, provider } = referralObj
    // Checked before the card is touched, so a refused referral leaves the provider as it was.
    const refused = refusal(world, user_uids, me.uid)
    if (refused) return refused
    // Undefined means that no choice was made and keeps the present provider, whereas null is a
    // choice and is passed on.
    if (provider !== undefined)
      patient.card.provider = providerOf(world, me.uid, provider, patient.card.provider)
    return send(world, patient, me.uid, 'PENDING_REFERRAL', user_uids, referralObj)
  })

const handOver = (world: World, send: typeof ask) =>
  byCarer(world, (patient, { handoverObj }: { patient_uid: string; handoverObj: Handover }, me) => {
    // A handover goes to one person, wrapped in a list so that it can use the same checks and
    // sending as a referral.
    const uids = [handoverObj.user_uid]
    return refusal(world, uids, me.uid) ?? send(world, patient, me.uid, 'PENDING_HANDOVER', uids, handoverObj)
  })

const cancel = (world: World, kind: Pending) =>
  byCarer(world, (patient, _payload, me) => {
    // Everyone still pending for this kind is released, however many were asked.
    pendingSubs(patient, kind).forEach((sub) => release(world, sub))
    logAccess(world, patient, me.uid, `cancelled the ${words[kind]}`)
  })

/**
 * Makes the handler for one kind and one answer. The first person to accept settles the request
 * for everybody.
 */
const answer = (world: World, kind: Pending, accepted: boolean) =>
  byReader(world, (patient, _payload, me) => {
    const mine = subOf(patient, me.uid)!
    // Once someone else has accepted or the sender has cancelled, the asker's sub no longer has
    // this level, so a late answer ends here.
    if (mine.level !== kind) return { error: `This ${words[kind]} is no longer open` }
    if (!accepted) {
      // Declining settles the asker's own sub alone, and others who were asked can still accept.
      release(world, mine)
      logAccess(world, patient, me.uid, `declined the ${words[kind]}`)
      return
    }
    // The former primary carer steps down before the asker is promoted. In the reverse order this
    // loop would demote the asker too.
    for (const sub of patient.subs) if (sub.level === 'PRIMARY') setLevel(world, sub, 'VIEW_EXTRA')
    setLevel(world, mine, 'PRIMARY')
    // The asker is already PRIMARY and so not among these subs. Requests of the other kind stay
    // open.
    pendingSubs(patient, kind).forEach((sub) => release(world, sub))
    logAccess(world, patient, me.uid, `accepted the ${words[kind]} and is the primary carer`)
  })

export const patientCareHandlers = (world: World): Handlers<Care> => ({
  'patient-subscribe': ({ patient_uid }, me) => {
    const patient = world.patients.get(patient_uid)
    // An unknown patient and one the asker may not open get the same answer. Access is judged by
    // levelOf, and giveAccess then provides for a sub of the asker's own.
    if (!patient || !levelOf(world, patient, me.uid)) return { error: 'Patient not found' }
    changePatient(world, patient, () => giveAccess(world, patient, [me.uid]))
    return {}
  },
  'patient-unsubscribe': byReader(world, (patient, _payload, me) => {
    const sub = subOf(patient, me.uid)!
    // The role has to pass to someone else first, as leaving would take away the patient's primary
    // carer.
    if (sub.level === 'PRIMARY') return { error: 'The primary carer cannot leave a patient' }
    setLevel(world, sub, 'REMOVED')
    logAccess(world, patient, me.uid, 'left')
  }),
  'patient-unsubscribe-kick': byCarer(world, (patient, { user_uid }, me) => {
    const sub = subOf(patient, user_uid)
    // The carer cannot use this on their own sub, which would otherwise become REMOVED.
    if (!sub || user_uid === me.uid) return { error: 'This person has no access' }
    setLevel(world, sub, 'REMOVED')
    logAccess(world, patient, me.uid, `removed ${userToken(user_uid)}`)
  }),
  'patient-grant-access': byCarer(world, (patient, { user_uid }, me) => {
    const sub = subOf(patient, user_uid)
    // Full access is given only from the waiting level, so this request cannot alter a primary
    // carer or a pending referral.
    if (sub?.level !== 'VIEW_EXTRA_PENDING') return { error: 'This person does not wait for access' }
    setLevel(world, sub, 'VIEW_EXTRA')
    logAccess(world, patient, me.uid, `gave ${userToken(user_uid)} full access`)
  }),
  'patient-remove-team': byCarer(world, (patient, { team_uid }) => {
    // Has to be called before the team is taken out, while its members still count as readers. The
    // function it returns runs after the change.
    const tellFormerReaders = watchReaders(world, patient)
    patient.shared_with_teams = patient.shared_with_teams.filter((uid) => uid !== team_uid)
    tellFormerReaders()
  }),

  'refer-patient': refer(world, ask),
  'edit-refer-patient': refer(world, askInstead),
  'cancel-refer-patient': cancel(world, 'PENDING_REFERRAL'),
  'accept-refer-patient': answer(world, 'PENDING_REFERRAL', true),
  'decline-refer-patient': answer(world, 'PENDING_REFERRAL', false),

  'handover-patient': handOver(world, ask),
  'edit-handover-patient': handOver(world, askInstead),
  'cancel-handover-patient': cancel(world, 'PENDING_HANDOVER'),
  'accept-handover-patient': answer(world, 'PENDING_HANDOVER', true),
  'decline-handover-patient': answer(world, 'PENDING_HANDOVER', false),
})
