import type { InjectionKey } from 'vue'
import { computed, inject, reactive, ref, watch } from 'vue'
import type { OrgForm } from '@/core/protocol/orgs'
import type { MainRoot } from '@/core/root'
import { customBeforeRouteLeave } from '@/shared/forms/route-leave'
import { areDetailsComplete, blankDetails, detailsOf } from '../account-details'
import type { SlideName, WizardOpening } from './wizard-opening'
import { isUnfinished } from './wizard-opening'

const blankOrg = (): OrgForm => ({
  org_name: null,
  description: undefined,
  public: true,
  invite_only: false,
  pre_approve: false,
  locations: undefined,
  approve_domains: null,
  allow_direct_registration: false,
  agree: null,
})

export const wizardKey: InjectionKey<Wizard> = Symbol('wizard')

/** Set by the frame for every slide. */
export const useWizardSlide = () => inject(wizardKey)!

export type Wizard = ReturnType<typeof useWizard>

/** Which step of the set-up is open, and what the steps hand on to each other. */
export function useWizard(root: MainRoot, opening: WizardOpening, emitClose: () => void) {
  const { forceCloseBtn, ...storeUpdates } = opening.storeUpdates ?? {}
  const canAlwaysClose = forceCloseBtn === 'always'
  const store = reactive({
    /** The address that waits for its confirmation. */
    email: null as string | null,
    /** Organisations that are chosen to be joined. */
    selectedOrgs: [] as string[],
    /** Choosing an organisation belongs to the set-up until something was asked for. */
    forceRequiredWizard: false,
    /** Details that the server was content with. */
    hasSavedDetails: false,
    org: blankOrg(),
    createdOrgUid: null as string | null,
    /** Null where creating an organisation is all that is wanted. */
    slideBeforeStart: 'ChooseOrg' as SlideName | null,
    slideAfterEnd: 'ChooseOrg' as SlideName | null,
    ...storeUpdates,
  })

  const isRequired = computed(() => !canAlwaysClose && (store.forceRequiredWizard || isUnfinished(root)))

  /** Somebody without an organisation, or a request to one, can reach nobody. */
  const hasOrg = computed(() => root.myOrgs.some(({ level }) => level !== 'REMOVED'))
  const areDetailsValid = computed(() =>
    areDetailsComplete({ ...blankDetails(), ...detailsOf(root.userObj) }),
  )

  /** The first step that is still open; nothing while that is not known, "done" when none is. */
  const accountStep = computed((): SlideName | 'done' | undefined => {
    const { email, approved, fullName } = root.userObj
    if (!root.userIsValidated) return email ? 'EmailConfirm' : undefined
    if (!approved) return 'ApprovalRequired'
    if (!fullName || !email || !root.wsReady('my-orgs')) return undefined
    const isContent = root.regoComplete || (store.hasSavedDetails && !hasOrg.value)
    if (!areDetailsValid.value || !isContent) return 'AccountDetails'
    return hasOrg.value ? 'done' : 'ChooseOrg'
  })

  const slide = ref<SlideName | undefined>(opening.slideName)
  const show = (name: SlideName) => (slide.value = name)

  function close() {
    if (!isRequired.value) emitClose()
  }

  /** The choice of an organisation is made. */
  function finish() {
    store.forceRequiredWizard = false
    void root.userAttrRemove('regoInitData')
    close()
  }

  const isCreating = computed(() => !!slide.value?.startsWith('CreateOrg'))
  // The answer to a request may get lost; others may invite the user, who may also have gone on in another tab.
  const hadNone = root.wsReady('my-orgs') && !hasOrg.value
  if (hadNone || !opening.slideName)
    watch(
      () => hasOrg.value && !isCreating.value && !isUnfinished(root),
      (isOver) => isOver && finish(),
    )

  if (!opening.slideName)
    watch(
      accountStep,
      (step) => {
        if (step === 'done') close()
        else if (step) slide.value = step
      },
      { immediate: true },
    )

  /** Only these pages may lie behind an unfinished set-up. */
  const isAllowed = (path: string) =>
    path === '/account/profile' || path === root.userAttr.regoInitData?.path?.split('?')[0]

  const isOwnOrg = (uid: unknown) => root.myOrgs.some(({ org_uid }) => org_uid === uid)

  // The browser's back button leaves the set-up, and so signs out. What else opens pages, such as a notification
  // that was tapped, has to wait.
  let isGoingBack = false
  const stopListening = root.$router.options.history.listen((_to, _from, { type }) => {
    isGoingBack = type === 'pop'
    setTimeout(() => (isGoingBack = false))
  })
  customBeforeRouteLeave((to, from) => {
    if (!isRequired.value || to.meta.noLoginRequired || to.path === from.path || isAllowed(to.path))
      return true
    // The organisation that was being created is there: only the answer was lost.
    if (isCreating.value && !isUnfinished(root) && isOwnOrg(to.params.org_uid)) {
      finish()
      return true
    }
    if (isGoingBack) void root.userLogout('left the unfinished set-up of the account')
    return false
  })

  return { store, slide, isRequired, canAlwaysClose, show, close, finish, stopListening }
}
