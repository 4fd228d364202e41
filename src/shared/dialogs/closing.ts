import { useRoot } from '@/core/root'
import { useSaveQuestion } from '../forms/save-question'

/**
 * Closes a dialog that somebody leaves without its buttons: by a press beside it, by Escape, or for another page.
 * What they have written is asked about first.
 */
export function useClosing(written: Parameters<typeof useSaveQuestion>[0], close: () => void) {
  const root = useRoot()
  const ask = useSaveQuestion(written, (to, from) => to.path === from.path)
  return async () => {
    // Another page has asked before it opened.
    if (root.closingModals || !written.isDirty.value || (await ask())) close()
  }
}
