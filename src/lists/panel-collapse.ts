/*
 * Keeps the ids of the collapsed panels in a ref that is filled from the user's storage on first
 * read and written back on each toggle.
 */
import { ref } from 'vue'
import { perRoot } from '@/core/per-root'
import { persist } from '@/core/persist'

const storedAs = 'panelCollapsed'

/** The ids of the collapsed list panels. They are stored for each user. */
export const collapsedPanels = perRoot((root) => {
  const ids = ref<string[]>()
  // Without this reset, the next read would return the previous user's ids instead of asking
  // storage again.
  root.when(root, 'logout-complete', () => (ids.value = undefined))
  const read = () => (ids.value ??= persist.user.getItem<string[]>(storedAs, []))
  return {
    has: (id: string) => read().includes(id),
    toggle(id: string) {
      const isCollapsed = read().includes(id)
      ids.value = isCollapsed ? read().filter((one) => one !== id) : [...read(), id]
      persist.user.setItem(storedAs, ids.value)
    },
  }
})
