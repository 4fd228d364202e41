import { onBeforeUnmount } from 'vue'
import { persist } from '@/core/persist'
import type { MainRoot } from '@/core/root'
import { providerAnswer } from './provider-answer'

/** Takes over the session when the user signs in in another tab, unless this page is signing in itself. */
export function useOtherTabs(root: MainRoot): void {
  const follow = () => {
    if (!root.userObj.token && !providerAnswer(root.$route.query)) root.takeStoredSession()
  }
  persist.on('lastLogin', follow)
  onBeforeUnmount(() => persist.off('lastLogin', follow))
  follow()
}
