import type { Ref } from 'vue'
import { onScopeDispose, ref } from 'vue'
import type { RouteLocationNormalized } from 'vue-router'
import { useRoot } from '@/core/root'
import { anyDifference } from '@/core/plain'
import { wait } from '@/core/wait'
import { useUnsavedWork } from './unsaved-work'
import { customBeforeRouteLeave } from './route-leave'

/** The tabs of one form are pages of their own. */
const isSamePage = (to: RouteLocationNormalized, from: RouteLocationNormalized) =>
  to.matched.at(-1) === from.matched.at(-1) &&
  !anyDifference({ ...to.params, tab: null }, { ...from.params, tab: null })

/** Whoever has pressed "Save" is asked nothing before this has passed without an answer (ms). */
const patience = 5000

/**
 * Asks before another page takes the place of a form with changes. Gives the question, for whatever else closes
 * the form: it tells whether the form may go.
 */
export function useSaveQuestion(
  form: {
    isDirty: Ref<boolean>
    /** Whether the changes are saved; otherwise the page stays. */
    save(): Promise<boolean>
    /** Whether a save is on its way: its answer says whether there is anything to ask. */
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
        // Whoever dismisses the question gives it up, not the changes.
        .answer.then((isYes) => isYes || leave(!hasChanges()))
    })
  }

  useUnsavedWork(hasChanges)
  customBeforeRouteLeave((to, from) => !hasChanges() || !root.userObj.token || stays(to, from) || ask())
  return ask
}
