import type { Ref } from 'vue'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { useSaveQuestion } from '@/shared/forms/save-question'

/**
 * A form about the own account: it asks before changes are left behind, and a save leads back to the profile.
 * Gives what the form does when it is submitted.
 */
export function useOwnForm(form: {
  isDirty: Ref<boolean>
  /** Whether the changes are saved; otherwise the user knows why. */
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
