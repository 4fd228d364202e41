import { onBeforeUnmount, onMounted } from 'vue'
import type { PersistChange } from '@/core/persist'
import { persist, PersistTool } from '@/core/persist'
import { persistPatch } from '@/core/persist-migrations'
import { useDraft } from '@/shared/forms/draft'
import { isBlank } from './field-text'

/**
 * The text that waits in a thread's composer. It stays with the thread that it began with. What is sent or taken back
 * in another tab is cleared here as well, unless there is more to it here.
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
    // The other tab had its own text in the place of this one.
    draft.changed()
    draft.save()
  }
  if (key) {
    onMounted(() => store.on(key, follow))
    onBeforeUnmount(() => store.off(key, follow))
  }

  return { ...draft, restore: () => String(draft.restore() ?? '') }
}
