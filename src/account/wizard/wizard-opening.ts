import { onBeforeMount, shallowRef, watch } from 'vue'
import type { MainRoot } from '@/core/root'

export type SlideName =
  | 'EmailConfirm'
  | 'ChangeEmail'
  | 'ApprovalRequired'
  | 'AccountDetails'
  | 'ChooseOrg'
  | 'CreateOrgIntro'
  | 'CreateOrgDetails'
  | 'CreateOrgConfigure'
  | 'CreateOrgCreateTeams'

/** The options with which other screens open the wizard. */
export interface WizardOpening {
  slideName?: SlideName
  storeUpdates?: {
    /** It can be closed at any time. */
    forceCloseBtn?: 'always'
    slideBeforeStart?: SlideName | null
    slideAfterEnd?: SlideName | null
  }
}

/** Whether the account cannot be used yet. */
export const isUnfinished = ({ userIsValidated, regoComplete, userObj }: MainRoot): boolean =>
  !userIsValidated || !regoComplete || !userObj.approved

/** Opens the wizard for unfinished accounts, and when another screen asks for it. */
export function useWizardOpening(root: MainRoot) {
  const opening = shallowRef<WizardOpening | null>(null)
  const isInside = () =>
    !!root.userObj.token && !root.userObj.deactivated && !root.$route.meta.noLoginRequired

  // Waits for the mount, because the root component calls this before the root has its stores.
  onBeforeMount(() => {
    watch(
      [isInside, () => isUnfinished(root)],
      ([inside, unfinished]) => {
        if (!inside) opening.value = null
        else if (unfinished) opening.value ??= {}
      },
      { immediate: true },
    )
    root.when(root, 'awiz-open', (wanted) => {
      if (isInside()) opening.value ??= wanted
    })
  })
  return opening
}
