import { pendingCare } from '@/core/records/patients'
import type { Root } from '@/core/root'

/** Until those who have been asked to take the patient over answer, nobody archives the card or leaves it. */
const pendingOf = (root: Root, patient_uid: string) => pendingCare(root.knownPatient(patient_uid))

export async function archivePatient(root: Root, patient_uid: string): Promise<void> {
  root.clickGap()
  const { inbound, any } = pendingOf(root, patient_uid)
  if (any) root.$toaster.warn(`${inbound ? 'Incoming' : 'Outgoing'} patients can't be archived`)
  else root.succeeded(await root.patientArchive({ patient_uid }))
}

export async function restorePatient(root: Root, patient_uid: string): Promise<void> {
  root.succeeded(await root.patientRestore({ patient_uid }))
}

export function leavePatient(root: Root, patient_uid: string): void {
  root.clickGap()
  const { referrals, handovers } = pendingOf(root, patient_uid)
  if (referrals.length + handovers.length) {
    root.$toaster.warn("You can't leave an Outgoing Patient")
    return
  }
  root.$prompt
    .yesNo('Leave Patient?', 'You will no longer have access to this patient card.')
    .yes(async () => root.succeeded(await root.patientUnsubscribe({ patient_uid })))
}
