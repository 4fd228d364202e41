import type { PatientObj } from '@/core/records/patients'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { useStay } from '@/shared/forms/stay'
import { tellLostWords } from '../lost-words'

/** Sends notes. One that failed waits among the others; whoever does not see it there is told, with its words. */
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
