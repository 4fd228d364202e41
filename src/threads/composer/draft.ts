import { onBeforeUnmount, onMounted } from 'vue'
import { persist } from '@/core/persist'
import { persistPatch } from '@/core/persist-migrations'
import { isBlank } from './field-text'

/** The text that waits in a thread's composer. It stays with the thread and the user that it began with. */
export function useDraft(storeKey: string | undefined, read: () => string) {
  const user = persist.user
  const key = `msg:${storeKey}`
  let timer: ReturnType<typeof setTimeout> | undefined

  if (storeKey) persistPatch(key, key, user, localStorage, 'obfuscate')

  const forget = () => {
    clearTimeout(timer)
    timer = undefined
    if (storeKey) user.removeItem(key)
  }

  /** Writes only what was changed here: another page may have sent the text meanwhile. */
  const save = () => {
    if (!timer) return
    const text = read()
    if (isBlank(text)) return forget()
    clearTimeout(timer)
    timer = undefined
    user.obfuscation.setItem(key, JSON.stringify(text))
  }

  onMounted(() => window.addEventListener('pagehide', save))
  onBeforeUnmount(() => {
    window.removeEventListener('pagehide', save)
    save()
  })

  return {
    restore: () => (storeKey ? String(user.obfuscation.getItem(key, '')) : ''),
    changed() {
      if (!storeKey) return
      clearTimeout(timer)
      timer = setTimeout(save, 500)
    },
    save,
    forget,
  }
}
