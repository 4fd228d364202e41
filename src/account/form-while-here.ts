import { onUnmounted, reactive } from 'vue'
import { perRoot } from '@/core/per-root'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'

const kept = perRoot(() => ({ path: '', form: {} as object }))

/**
 * The form of a public page. A window that becomes narrow or wide draws the page anew: what was typed stays
 * until the address changes. It may hold passwords, so it is never stored.
 */
export function useFormWhileHere<F extends object>(makeBlank: () => F): F {
  const root = useRoot<MainRoot>()
  const { path } = root.$route
  const last = kept(root)
  if (last.path !== path) Object.assign(last, { path, form: reactive(makeBlank()) })
  onUnmounted(() => {
    if (root.$route.path !== path && last.path === path) Object.assign(last, { path: '', form: {} })
  })
  return last.form as F
}
