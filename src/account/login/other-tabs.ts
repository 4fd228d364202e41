import { onBeforeUnmount } from 'vue'
import { persist } from '@/core/persist'
import type { MainRoot } from '@/core/root'
import { providerAnswer } from './provider-answer'

/** A sign-in page that only waits goes on as soon as somebody has signed in in another tab. */
export function useOtherTabs(root: MainRoot): void {
  const follow = () => {
    if (!root.userObj.token && !providerAnswer(root.$route.query)) root.takeStoredSession()
  }
  persist.on('lastLogin', follow)
  onBeforeUnmount(() => persist.off('lastLogin', follow))
  follow()
}
