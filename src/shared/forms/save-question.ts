import type { Ref } from 'vue'
import type { RouteLocationNormalized } from 'vue-router'
import { useRoot } from '@/core/root'
import { anyDifference } from '@/core/plain'
import { useUnsavedWork } from './unsaved-work'
import { customBeforeRouteLeave } from './route-leave'

/** The tabs of one form are pages of their own. */
const isSamePage = (to: RouteLocationNormalized, from: RouteLocationNormalized) =>
  to.matched.at(-1) === from.matched.at(-1) &&
  !anyDifference({ ...to.params, tab: null }, { ...from.params, tab: null })

/** Asks before another page takes the place of a form with changes. */
export function useSaveQuestion(form: {
  isDirty: Ref<boolean>
  /** Whether the changes are saved; otherwise the page stays. */
  save(): Promise<boolean>
  reset(): void
  /** Title and text of the question. */
  ask?(): [string, string]
}): void {
  const root = useRoot()
  useUnsavedWork(() => form.isDirty.value)
  customBeforeRouteLeave((to, from) => {
    if (!form.isDirty.value || !root.userObj.token || isSamePage(to, from)) return true
    return new Promise((leave) => {
      const question = form.ask?.() ?? ['Save changes?', 'Do you want to save changes before leaving?']
      // Whoever dismisses the question gives it up, not the changes.
      void root.$prompt
        .yesNo(question[0], question[1], { escapes: true })
        .yes(async () => leave(await form.save()))
        .no(() => {
          form.reset()
          leave(true)
        })
        .answer.then((isYes) => isYes || leave(false))
    })
  })
}
