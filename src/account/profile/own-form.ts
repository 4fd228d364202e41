import type { Ref } from 'vue'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { useSaveQuestion } from '@/shared/forms/save-question'

/**
 * Asks before the user leaves a form with unsaved changes. Gives the submit handler, which saves and returns
 * to the profile.
 */
export function useOwnForm(form: {
  isDirty: Ref<boolean>
  /** Saves the changes. On failure shows the reason and gives false. */
  save(): Promise<boolean>
  sending: Readonly<Ref<boolean>>
  reset(): void
}) {
  const root = useRoot<MainRoot>()
  useSaveQuestion(form)

  return async () => {
    if (!(await form.save())) return
    if (root.isMobile) await root.$router.back('/account/profile')
    else await root.$router.push('/account/profile')
  }
}
