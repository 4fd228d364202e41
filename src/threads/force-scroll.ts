import { onMounted, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'

const word = 'force-scroll-to-bottom'

/**
 * Scrolls to the end if the hash asks for it, as links in notifications do, and removes the request from the
 * hash.
 */
export function useForceScrollToBottom(scrollToBottom: () => void): void {
  const router = useRouter()
  const route = useRoute()
  const { path } = route

  function obey() {
    const items = route.hash.slice(1).split(',')
    if (route.path !== path || !items.includes(word)) return
    scrollToBottom()
    const others = items.filter((item) => item !== word).join()
    void router.replace({ path, hash: others && `#${others}` })
  }

  onMounted(obey)
  watch(() => route.hash, obey)
}
