import { watchSyncEffect } from 'vue'
import type { PatientObj } from '@/core/records/patients'
import type { Root } from '@/core/root'
import { processHtmlTags } from '@/core/text'
import { giveBack, useGiveBack } from '@/shared/frame/give-back'

const aboutPatient = (name: string) => `What you wrote about <b>${processHtmlTags(name)}</b> was not saved`

/** Shows a text that was not saved, so that the user can copy it. */
export const tellLostWords = (root: Root, name: string, message: string): unknown =>
  giveBack(root, aboutPatient(name), message)

export const isGone = ({ _loadState, level }: PatientObj): boolean =>
  _loadState === 'NOT_FOUND' || level === 'REMOVED'

/** Gives the user's unsaved text back when a colleague locks, merges or removes the card. */
export function useLostWords(
  patient: () => PatientObj,
  written: () => string | null | undefined | false,
  isClosed = () => isGone(patient()),
): void {
  // Remembers the name, because a removed card has none.
  let name = ''
  watchSyncEffect(() => (name = patient().fullName || name))
  useGiveBack(isClosed, () => aboutPatient(name), written)
}
