import { watch } from 'vue'
import { endWriting, once } from '@/core/once'
import { persist } from '@/core/persist'
import type { Envelope } from '@/core/protocol'
import type { CaseRecord } from '@/core/records/cases'
import type { Root } from '@/core/root'
import { processHtmlTags } from '@/core/text'

export const refresh = async (root: Root, case_key: string): Promise<Envelope> =>
  (await root.getKnownCase(case_key)) ? {} : { error: 'The case could not be loaded.' }

/** A case that has been closed since an answer was lost counts as closed by that try, also when it was reopened. */
export const closingCase = once<{ case_key: string; note: string }, number | null, true>({
  kind: 'close-case',
  mark: (root, { case_key }) => root.knownCase(case_key).state_since,
  async find(root, { case_key }, since) {
    const { error } = await refresh(root, case_key)
    const { state, state_since } = root.knownCase(case_key)
    return { error, made: !!state?.includes('CLOSED') || state_since !== since || undefined }
  },
  missing(root, { case_key }, made) {
    const subject = processHtmlTags(root.knownCase(case_key).subject ?? '')
    return made
      ? undefined
      : `The ${root.config.isGuestApp ? 'chat' : 'case'} <b>${subject}</b> was not closed.`
  },
})

export const draftOf = (case_key: string) => `close-case:${case_key}`

/** For the screen of a case: whoever sees it closed begins anew when it is to be closed again. */
export function useClosingEnd(caseObj: () => CaseRecord | undefined, isClosing: () => boolean): void {
  watch(
    () => {
      const { state, case_key } = caseObj() ?? {}
      return state === 'CLOSED' && !isClosing() && case_key
    },
    (case_key) => {
      if (!case_key) return
      endWriting(draftOf(case_key))
      persist.user.removeItem(draftOf(case_key))
    },
    { immediate: true },
  )
}
