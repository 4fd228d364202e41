import { onUnmounted } from 'vue'
import type { NavigationGuardWithThis } from 'vue-router'
import { useRoot } from '@/core/root'

/**
 * Calls the guard before each navigation until the component is unmounted; false prevents the navigation.
 * Gives a function that removes the guard earlier.
 */
export function customBeforeRouteLeave(guard: NavigationGuardWithThis<undefined>): () => void {
  const remove = useRoot().$router.beforeEach(guard)
  onUnmounted(remove)
  return remove
}
