import { onScopeDispose, ref } from 'vue'

type PromptClass = '--hidden' | '--show-immediate' | '--show' | '--hide'

/** Shows the question for the user's position while there is none, and hides it soon after it is set. */
export function usePositionPrompt() {
  const orgPositionStateClass = ref<PromptClass>('--hidden')
  let timer: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(() => clearTimeout(timer))

  function setOrgPositionStateClass({ isSet }: { isSet: boolean }) {
    clearTimeout(timer)
    if (orgPositionStateClass.value === '--hidden') {
      orgPositionStateClass.value = isSet ? '--hide' : '--show-immediate'
      return
    }
    timer = setTimeout(() => (orgPositionStateClass.value = isSet ? '--hide' : '--show'), isSet ? 1500 : 3000)
  }

  return { orgPositionStateClass, setOrgPositionStateClass }
}
