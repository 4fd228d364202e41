import { watchSyncEffect } from 'vue'
import type { PatientObj } from '@/core/records/patients'
import type { Root } from '@/core/root'
import { processHtmlTags } from '@/core/text'
import { giveBack, useGiveBack } from '@/shared/frame/give-back'

const aboutPatient = (name: string) => `What you wrote about <b>${processHtmlTags(name)}</b> was not saved`

/** What somebody has written about a patient may have to go elsewhere. */
export const tellLostWords = (root: Root, name: string, message: string): unknown =>
  giveBack(root, aboutPatient(name), message)

export const isGone = ({ _loadState, level }: PatientObj): boolean =>
  _loadState === 'NOT_FOUND' || level === 'REMOVED'

/** Colleagues may lock a card, merge it with another one or take it away while somebody writes. */
export function useLostWords(
  patient: () => PatientObj,
  written: () => string | null | undefined | false,
  isClosed = () => isGone(patient()),
): void {
  // A card that was taken away has no name any more.
  let name = ''
  watchSyncEffect(() => (name = patient().fullName || name))
  useGiveBack(isClosed, () => aboutPatient(name), written)
}
