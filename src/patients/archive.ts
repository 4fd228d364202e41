import type { Envelope } from '@/core/protocol/envelope'
import { pendingCare } from '@/core/records/patients'
import type { Root } from '@/core/root'
import { beginStay } from '@/shared/forms/stay'
import { naming } from '@/shared/forms/submit'

/** Gives the open referrals and handovers, which prevent archiving and leaving the card. */
const pendingOf = (root: Root, patient_uid: string) => pendingCare(root.knownPatient(patient_uid))

/** Shows the result with the patient's name, because the patient may not be on the screen. */
async function tell(root: Root, patient_uid: string, answer: Promise<Envelope>) {
  const stay = beginStay(root)
  const { fullName } = root.knownPatient(patient_uid)
  const reply = await answer
  if (stay.isSameUser()) root.succeeded(naming(fullName, reply))
}

export function archivePatient(root: Root, patient_uid: string): void {
  const { inbound, any } = pendingOf(root, patient_uid)
  if (any) root.$toaster.warn(`${inbound ? 'Incoming' : 'Outgoing'} patients can't be archived`)
  else void tell(root, patient_uid, root.patientArchive({ patient_uid }))
}

export const restorePatient = (root: Root, patient_uid: string): void =>
  void tell(root, patient_uid, root.patientRestore({ patient_uid }))

export function leavePatient(root: Root, patient_uid: string): void {
  const isFree = () => {
    const { referrals, handovers } = pendingOf(root, patient_uid)
    return !referrals.length && !handovers.length
  }
  if (!isFree()) {
    root.$toaster.warn("You can't leave an Outgoing Patient")
    return
  }
  root.$prompt
    .yesNo('Leave Patient?', 'You will no longer have access to this patient card.', {
      about: root.knownPatient(patient_uid).fullName,
      destructive: true,
      while: () => isFree() && root.knownPatient(patient_uid).level !== 'PRIMARY',
      outdated: 'You are the primary carer of this patient by now',
    })
    .yes(() => tell(root, patient_uid, root.patientUnsubscribe({ patient_uid })))
}
