import type { Ref } from 'vue'
import { onMounted, ref } from 'vue'
import { wait } from '@/core/wait'

/**
 * Turns true right after the component is mounted, so that slow machines render a large screen in two steps.
 */
export function useAfterMount(): Readonly<Ref<boolean>> {
  const isMounted = ref(false)
  onMounted(() => void wait().then(() => (isMounted.value = true)))
  return isMounted
}
