import { persist } from '@/core/persist'
import { persistPatch } from '@/core/persist-migrations'
import { useDraft } from '@/shared/forms/draft'
import { isBlank } from './field-text'

/** The text that waits in a thread's composer. It stays with the thread that it began with. */
export function useMessageDraft(storeKey: string | undefined, read: () => string) {
  const key = storeKey && `msg:${storeKey}`
  if (key) persistPatch(key, key, persist.user, localStorage, 'obfuscate')

  const draft = useDraft(key, () => {
    const text = read()
    return isBlank(text) ? null : text
  })
  return { ...draft, restore: () => String(draft.restore() ?? '') }
}
