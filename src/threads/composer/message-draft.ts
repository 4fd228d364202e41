import { onBeforeUnmount, onMounted } from 'vue'
import { persist } from '@/core/persist'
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

  /** What the draft said last, in whichever tab. */
  let told = ''
  const draft = useDraft(key, () => {
    const text = read()
    return isBlank(text) ? null : (told = text)
  })
  const stored = () => String(draft.restore() ?? '')

  function follow() {
    const text = stored()
    if (text) told = text
    else if (!isBlank(read()) && told.includes(read())) clear()
  }
  if (key) {
    onMounted(() => store.on(key, follow))
    onBeforeUnmount(() => store.off(key, follow))
  }

  return { ...draft, restore: () => (told = stored()) }
}
