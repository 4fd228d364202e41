import type { Envelope } from '@/core/protocol/envelope'
import type { PatientObj, PatientSub } from '@/core/records/patients'
import type { Root } from '@/core/root'
import type { Outcome } from '@/shared/forms/submit'

export const hasAccess = ({ level }: PatientSub): boolean => level !== 'REMOVED' && level !== 'READ_ONLY'

export const isRestricted = ({ level }: PatientSub): boolean => level === 'VIEW_EXTRA_PENDING'

const hasSub = (root: Root, patient_uid: string, user_uid: string, is: (sub: PatientSub) => boolean) =>
  root.knownPatient(patient_uid).subs.some((sub) => sub.user_uid === user_uid && is(sub))

interface Question {
  title: string
  text: string
  /** Told when somebody else was quicker. */
  outdated: string
  destructive?: boolean
}

/** Others come and go at any time, and the next name comes under the finger: the question says who is meant. */
async function ask(
  { $prompt }: Root,
  { title, text, ...options }: Question,
  about: string | null,
  isThere: () => boolean,
  change: () => Promise<Envelope>,
): Promise<Outcome> {
  const { answer } = $prompt.yesNo(title, text, { ...options, about, while: isThere })
  return (await answer) && change()
}

const removal: Question = {
  title: 'Remove Access?',
  text: 'Are you sure you want to remove their access to this patient card?',
  outdated: 'Their access has ended already',
  destructive: true,
}

export const removeUser = (root: Root, { patient_uid }: PatientObj, user_uid: string): Promise<Outcome> =>
  ask(
    root,
    removal,
    root.knownUser(user_uid).fullName,
    () => hasSub(root, patient_uid, user_uid, hasAccess),
    () => root.patientUnsubscribeKick({ patient_uid, user_uid }),
  )

export const removeTeam = (root: Root, { patient_uid }: PatientObj, team_uid: string): Promise<Outcome> =>
  ask(
    root,
    removal,
    root.knownTeam(team_uid).name,
    () => root.knownPatient(patient_uid).shared_with_teams.includes(team_uid),
    () => root.patientRemoveTeam({ patient_uid, team_uid }),
  )

export const grantAccess = (root: Root, { patient_uid }: PatientObj, user_uid: string): Promise<Outcome> =>
  ask(
    root,
    {
      title: 'Grant Access?',
      text: 'Are you sure you want to give them full access to this patient card?',
      outdated: 'Their access has changed already',
    },
    root.knownUser(user_uid).fullName,
    () => hasSub(root, patient_uid, user_uid, isRestricted),
    () => root.patientGrantAccess({ patient_uid, user_uid }),
  )
