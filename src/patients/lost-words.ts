import { watch } from 'vue'
import type { PatientObj } from '@/core/records/patients'
import type { Root } from '@/core/root'
import { useRoot } from '@/core/root'
import { processHtmlTags } from '@/core/text'
import { giveBack } from '@/shared/frame/give-back'

/** What somebody has written about a patient may have to go elsewhere. */
export const tellLostWords = (root: Root, name: string, message: string): unknown =>
  giveBack(root, `What you wrote about <b>${processHtmlTags(name)}</b> was not saved`, message)

export const isGone = ({ _loadState, level }: PatientObj): boolean =>
  _loadState === 'NOT_FOUND' || level === 'REMOVED'

/** Colleagues may lock a card, merge it with another one or take it away while somebody writes. */
export function useLostWords(
  patient: () => PatientObj,
  written: () => string | null | undefined | false,
  isClosed = () => isGone(patient()),
): void {
  const root = useRoot()
  // A card that was taken away has no name any more, and a moment later the field is gone, too.
  let name = ''
  watch(
    () => patient().fullName,
    (now) => (name = now || name),
    { immediate: true, flush: 'sync' },
  )
  watch(
    isClosed,
    (closed) => {
      const text = closed && (written() || '').trim()
      if (text) tellLostWords(root, name, text)
    },
    { flush: 'sync' },
  )
}
