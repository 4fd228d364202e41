import { onBeforeUnmount, onMounted } from 'vue'
import type { PersistChange } from '@/core/persist'
import { persist, PersistTool } from '@/core/persist'
import { persistPatch } from '@/core/persist-migrations'
import { useDraft } from '@/shared/forms/draft'
import { isBlank } from './field-text'

/**
 * Keeps the text of a thread's composer as a draft. When another tab sends or deletes the draft, the text is
 * cleared here too, unless it says more.
 */
export function useMessageDraft(storeKey: string | undefined, read: () => string, clear: () => void) {
  const store = persist.user
  const key = storeKey && `msg:${storeKey}`
  if (key) persistPatch(key, key, store, localStorage, 'obfuscate')

  const draft = useDraft(key, () => {
    const text = read()
    return isBlank(text) ? null : text
  })

  function follow({ newValue, oldValue }: PersistChange) {
    const text = read()
    if (newValue !== null || isBlank(text)) return
    const gone = String(store.decode(oldValue, { mode: PersistTool.OBFUSCATION }) ?? '')
    if (gone.includes(text)) return clear()
    // The draft of the other tab had replaced this one, so it is stored again.
    draft.changed()
    draft.save()
  }
  if (key) {
    onMounted(() => store.on(key, follow))
    onBeforeUnmount(() => store.off(key, follow))
  }

  return { ...draft, restore: () => String(draft.restore() ?? '') }
}
