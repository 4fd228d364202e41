import { watch } from 'vue'
import type { PatientObj } from '@/core/records/patients'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { processHtmlTags } from '@/core/text'
import { useStay } from '@/shared/forms/stay'
import { quoteOf } from '@/threads/tools/thread-tools'

interface NotesPane {
  patient: () => PatientObj
  /** The notes are on the screen. */
  isInView: () => boolean
  /** The card takes no more notes, or is not there for the user any more. */
  isClosed: () => boolean
  /** What stands in the composer. */
  written: () => string | undefined
}

/**
 * Sends notes. One that failed waits among the others; whoever does not see it there is told, with its words, which
 * may have to go elsewhere. So is whoever still writes when the card is closed or taken away.
 */
export function useNoteSending({ patient, isInView, isClosed, written }: NotesPane) {
  const root = useRoot<MainRoot>()
  const begin = useStay()
  const { patient_uid } = patient()

  const tell = (name: string, message: string) =>
    root.$toaster.warn(
      `Your note about <b>${processHtmlTags(name)}</b> was not added: “${quoteOf({ message }, Infinity)}”`,
      { duration: null, keepAlive: true },
    )

  async function send(text: string, key?: number) {
    const { isHere, isSameUser } = begin()
    const { fullName } = patient()
    const { error } = await root.addPatientNote(patient_uid, text, key)
    if (error && isSameUser() && !(isHere() && isInView())) tell(fullName, text)
  }

  // A card that was taken away has no name any more, and a moment later the composer is gone, too.
  let name = ''
  watch(
    () => patient().fullName,
    (now) => (name = now || name),
    { immediate: true, flush: 'sync' },
  )
  watch(
    isClosed,
    (closed) => {
      const text = closed && written()?.trim()
      if (text) tell(name, text)
    },
    { flush: 'sync' },
  )

  return { send }
}
