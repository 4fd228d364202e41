import type { Ref } from 'vue'
import { onScopeDispose, ref } from 'vue'
import type { RouteLocationNormalized } from 'vue-router'
import { useRoot } from '@/core/root'
import { anyDifference } from '@/core/plain'
import { wait } from '@/core/wait'
import { useUnsavedWork } from './unsaved-work'
import { customBeforeRouteLeave } from './route-leave'

/** Whether both routes belong to the same form, whose tabs have routes of their own. */
const isSamePage = (to: RouteLocationNormalized, from: RouteLocationNormalized) =>
  to.matched.at(-1) === from.matched.at(-1) &&
  !anyDifference({ ...to.params, tab: null }, { ...from.params, tab: null })

/** How long the question waits for the reply to a save (ms). */
const patience = 5000

/**
 * Asks before the user leaves a form with unsaved changes. Gives a function that asks the same when the form
 * is closed in another way; it resolves to whether the form may close.
 */
export function useSaveQuestion(
  form: {
    isDirty: Ref<boolean>
    /** Saves the changes. Gives whether this succeeded; otherwise the page stays open. */
    save(): Promise<boolean>
    /** A save is under way. The question waits for its reply, which can make it unnecessary. */
    sending?: Readonly<Ref<boolean>>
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

  const question = (): [string, string] => {
    if (form.sending?.value)
      return ['Save changes?', 'The server has not answered yet. If you leave now, they may still be saved.']
    return form.ask?.() ?? ['Save changes?', 'Do you want to save changes before leaving?']
  }

  async function ask(): Promise<boolean> {
    const end = Date.now() + patience
    while (form.sending?.value && Date.now() < end) await wait(50)
    if (!hasChanges()) return true
    return new Promise<boolean>((leave) => {
      void root.$prompt
        .yesNo(...question(), { escapes: true, while: hasChanges })
        .yes(async () => leave((await form.save()) || !hasChanges()))
        .no(() => {
          form.reset()
          leave(true)
        })
        // Dismissing the question keeps the form open with its changes.
        .answer.then((isYes) => isYes || leave(!hasChanges()))
    })
  }

  useUnsavedWork(hasChanges)
  customBeforeRouteLeave((to, from) => !hasChanges() || !root.userObj.token || stays(to, from) || ask())
  return ask
}
