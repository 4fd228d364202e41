import type { Ref } from 'vue'
import { onMounted, ref } from 'vue'
import { wait } from '@/core/wait'

/** Turns true right after the component has been mounted: a whole screen in one go would hold up an old machine. */
export function useAfterMount(): Readonly<Ref<boolean>> {
  const isMounted = ref(false)
  onMounted(() => void wait().then(() => (isMounted.value = true)))
  return isMounted
}
