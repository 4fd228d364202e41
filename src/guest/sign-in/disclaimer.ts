import { computed, watch } from 'vue'
import { loadSanitizer } from '@/core/sanitize'
import { withKnownTags } from '@/core/text'
import type { GuestRoot } from '../root'
import { linkOf } from './link'

const readingTime = 1000

/** Some teams tell guests something before they sign in, for example that nobody answers emergencies. */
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
      let isShown = false
      let isOver = false
      const timer = setTimeout(async () => {
        await loadSanitizer()
        if (isOver) return
        root.$prompt
          .ok(root.$shtml(withKnownTags(text), { onlyText: true }))
          .$inner.classList.add('prompt--URGENT')
        isShown = true
      }, readingTime)
      onCleanup(() => {
        isOver = true
        clearTimeout(timer)
        if (isShown) root.$prompt.dismiss()
      })
    },
    { immediate: true },
  )
}
