import { useRoot } from '@/core/root'
import { useSaveQuestion } from '../forms/save-question'

/**
 * Gives a function that closes a dialog when the user leaves it without its buttons: by a press beside it, by
 * Escape or by a change of page. It asks about unsaved text first.
 */
export function useClosing(written: Parameters<typeof useSaveQuestion>[0], close: () => void) {
  const root = useRoot()
  const ask = useSaveQuestion(written, (to, from) => to.path === from.path)
  return async () => {
    // A change of page has asked already.
    if (root.closingModals || !written.isDirty.value || (await ask())) close()
  }
}
