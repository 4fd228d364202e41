import { computed, watch } from 'vue'
import { loadSanitizer } from '@/core/sanitize'
import { withKnownTags } from '@/core/text'
import type { GuestRoot } from '../root'
import { linkOf } from './link'

const pause = 1000

/**
 * Shows the team's disclaimer before the guest signs in, for example that it does not handle emergencies.
 * Waits for a pause in typing, because the dialog would interrupt it.
 */
export function useDisclaimer(root: GuestRoot): void {
  const due = computed(() => {
    const team = root.currentTeamPublic
    const { loginType, teamType } = linkOf(root)
    const isDue = !root.userObj.is_guest && team?._loadState === 'OK' && !!loginType && loginType === teamType
    return isDue ? team.disclaimer : undefined
  })

  watch(
    due,
    (text, _, onCleanup) => {
      if (!text) return
      const waiting = new AbortController()
      const { signal } = waiting
      let isShown = false
      let timer: ReturnType<typeof setTimeout>

      function show() {
        waiting.abort()
        root.$prompt
          .ok(root.$shtml(withKnownTags(text!), { onlyText: true }))
          .$inner.classList.add('prompt--URGENT')
        isShown = true
      }
      function wait() {
        clearTimeout(timer)
        timer = setTimeout(show, pause)
      }
      void loadSanitizer().then(() => {
        if (signal.aborted) return
        wait()
        for (const event of ['keydown', 'input'])
          document.addEventListener(event, wait, { capture: true, signal })
      })

      onCleanup(() => {
        waiting.abort()
        clearTimeout(timer)
        if (isShown) root.$prompt.dismiss()
      })
    },
    { immediate: true },
  )
}
