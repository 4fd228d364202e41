import { onUnmounted } from 'vue'
import type { NavigationGuardWithThis } from 'vue-router'
import { useRoot } from '@/core/root'

/**
 * Asks the guard before every navigation for as long as the component lives; false keeps the page.
 * Gives what removes the guard earlier.
 */
export function customBeforeRouteLeave(guard: NavigationGuardWithThis<undefined>): () => void {
  const remove = useRoot().$router.beforeEach(guard)
  onUnmounted(remove)
  return remove
}
