import type { PatientObj } from '@/core/records/patients'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { useStay } from '@/shared/forms/stay'
import { tellLostWords } from '../lost-words'

/**
 * Sends notes. A failed note stays in the list; if the user does not see the list, a message shows the text.
 */
export function useNoteSending(patient: () => PatientObj, isInView: () => boolean) {
  const root = useRoot<MainRoot>()
  const begin = useStay()
  const { patient_uid } = patient()

  return async function send(text: string, key?: number) {
    const { isHere, isSameUser } = begin()
    const { fullName } = patient()
    const { error } = await root.addPatientNote(patient_uid, text, key)
    if (error && isSameUser() && !(isHere() && isInView())) tellLostWords(root, fullName, text)
  }
}
