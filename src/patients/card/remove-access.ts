import type { Envelope } from '@/core/protocol/envelope'
import type { PatientObj, PatientSub } from '@/core/records/patients'
import type { Root } from '@/core/root'
import type { Outcome } from '@/shared/forms/submit'

export const hasAccess = ({ level }: PatientSub): boolean => level !== 'REMOVED' && level !== 'READ_ONLY'

/** Others leave at any time, and the next name comes under the finger: the question says who is meant. */
async function askToRemove(
  { $prompt }: Root,
  name: string | null,
  isThere: () => boolean,
  remove: () => Promise<Envelope>,
): Promise<Outcome> {
  const { answer } = $prompt.yesNo(
    'Remove Access?',
    'Are you sure you want to remove their access to this patient card?',
    { about: name, destructive: true, while: isThere, outdated: 'Their access has ended already' },
  )
  return (await answer) && remove()
}

export const removeUser = (root: Root, { patient_uid }: PatientObj, user_uid: string): Promise<Outcome> =>
  askToRemove(
    root,
    root.knownUser(user_uid).fullName,
    () => root.knownPatient(patient_uid).subs.some((sub) => sub.user_uid === user_uid && hasAccess(sub)),
    () => root.patientUnsubscribeKick({ patient_uid, user_uid }),
  )

export const removeTeam = (root: Root, { patient_uid }: PatientObj, team_uid: string): Promise<Outcome> =>
  askToRemove(
    root,
    root.knownTeam(team_uid).name,
    () => root.knownPatient(patient_uid).shared_with_teams.includes(team_uid),
    () => root.patientRemoveTeam({ patient_uid, team_uid }),
  )
