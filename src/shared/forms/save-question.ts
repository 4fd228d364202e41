import type { Ref } from 'vue'
import { onScopeDispose, ref } from 'vue'
import type { RouteLocationNormalized } from 'vue-router'
import { useRoot } from '@/core/root'
import { anyDifference } from '@/core/plain'
import { useUnsavedWork } from './unsaved-work'
import { customBeforeRouteLeave } from './route-leave'

/** The tabs of one form are pages of their own. */
const isSamePage = (to: RouteLocationNormalized, from: RouteLocationNormalized) =>
  to.matched.at(-1) === from.matched.at(-1) &&
  !anyDifference({ ...to.params, tab: null }, { ...from.params, tab: null })

/**
 * Asks before another page takes the place of a form with changes. Gives the question, for whatever else closes
 * the form: it tells whether the form may go.
 */
export function useSaveQuestion(
  form: {
    isDirty: Ref<boolean>
    /** Whether the changes are saved; otherwise the page stays. */
    save(): Promise<boolean>
    reset(): void
    /** Title and text of the question. */
    ask?(): [string, string]
  },
  stays = isSamePage,
): () => Promise<boolean> {
  const root = useRoot()
  const isOpen = ref(true)
  onScopeDispose(() => (isOpen.value = false))
  const hasChanges = () => isOpen.value && form.isDirty.value

  const ask = () =>
    new Promise<boolean>((leave) => {
      const question = form.ask?.() ?? ['Save changes?', 'Do you want to save changes before leaving?']
      void root.$prompt
        .yesNo(question[0], question[1], { escapes: true, while: hasChanges })
        .yes(async () => leave((await form.save()) || !hasChanges()))
        .no(() => {
          form.reset()
          leave(true)
        })
        // Whoever dismisses the question gives it up, not the changes.
        .answer.then((isYes) => isYes || leave(!hasChanges()))
    })

  useUnsavedWork(hasChanges)
  customBeforeRouteLeave((to, from) => !hasChanges() || !root.userObj.token || stays(to, from) || ask())
  return ask
}
