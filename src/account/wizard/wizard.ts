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

/** Gives the wizard that `AccountWizard` provides to its slides. */
export const useWizardSlide = () => inject(wizardKey)!

export type Wizard = ReturnType<typeof useWizard>

/** Keeps the open step of the set-up, and the data that the steps share. */
export function useWizard(root: MainRoot, opening: WizardOpening, emitClose: () => void) {
  const { forceCloseBtn, ...storeUpdates } = opening.storeUpdates ?? {}
  const canAlwaysClose = forceCloseBtn === 'always'
  const store = reactive({
    /** The e-mail address to confirm, if the user has changed it. */
    email: null as string | null,
    /** The organisations that the user has chosen to join. */
    selectedOrgs: [] as string[],
    /** Keeps the wizard open until the user has asked to join an organisation. */
    forceRequiredWizard: false,
    /** The server has accepted the details. */
    hasSavedDetails: false,
    org: blankOrg(),
    createdOrgUid: null as string | null,
    /** Null if the wizard was opened only to create an organisation. */
    slideBeforeStart: 'ChooseOrg' as SlideName | null,
    slideAfterEnd: 'ChooseOrg' as SlideName | null,
    ...storeUpdates,
  })

  const isRequired = computed(() => !canAlwaysClose && (store.forceRequiredWizard || isUnfinished(root)))

  /** Whether the user belongs to an organisation, or has asked to join one. */
  const hasOrg = computed(() => root.myOrgs.some(({ level }) => level !== 'REMOVED'))
  const areDetailsValid = computed(() =>
    areDetailsComplete({ ...blankDetails(), ...detailsOf(root.userObj) }),
  )

  /** The first open step; undefined while that is unknown, "done" if there is none. */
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

  /** Ends the set-up after the choice of an organisation. */
  function finish() {
    store.forceRequiredWizard = false
    void root.userAttrRemove('regoInitData')
    close()
  }

  const isCreating = computed(() => !!slide.value?.startsWith('CreateOrg'))
  // Closes the wizard when the user gets an organisation otherwise: by an invitation, in another tab, or by a
  // request whose answer was lost.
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

  /** Whether the page may be open behind an unfinished set-up. */
  const isAllowed = (path: string) =>
    path === '/account/profile' || path === root.userAttr.regoInitData?.path?.split('?')[0]

  const isOwnOrg = (uid: unknown) => root.myOrgs.some(({ org_uid }) => org_uid === uid)

  // The browser's back button leaves the set-up and signs the user out. Other navigation, such as by a tapped
  // notification, is blocked.
  let isGoingBack = false
  const stopListening = root.$router.options.history.listen((_to, _from, { type }) => {
    isGoingBack = type === 'pop'
    setTimeout(() => (isGoingBack = false))
  })
  customBeforeRouteLeave((to, from) => {
    if (!isRequired.value || to.meta.noLoginRequired || to.path === from.path || isAllowed(to.path))
      return true
    // The organisation was created, although the answer was lost.
    if (isCreating.value && !isUnfinished(root) && isOwnOrg(to.params.org_uid)) {
      finish()
      return true
    }
    if (isGoingBack) void root.userLogout('left the unfinished set-up of the account')
    return false
  })

  return { store, slide, isRequired, canAlwaysClose, show, close, finish, stopListening }
}
