/*
 * Derives the steps of a complete profile from the user's record, and from them the open steps and
 * a percentage. The values are computed from one another, so a change of the user or of the
 * region's wording reaches them all. The wish to hide the steps is kept apart as a user feature:
 * it does not empty the lists, so whoever shows them has to check `ignoreProfileSteps` too.
 */
import { computed } from 'vue'
import { useI18n } from '@/core/region'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'

export interface ProfileStep {
  /** The step is still open. */
  required: boolean
  text: string
  /** The page where the user completes the step. */
  path: string
  qe: string
  icon: string
  tmp?: 'showMFA'
}

/** The user feature that hides the open steps. */
const ignoreWord = 'ignore-profile-steps'

function stepsOf({ userObj, userHasEmailPasswordAuth, isMicrosoftTeams }: MainRoot, mobile: string) {
  const { image_hash, about, locations, mobile_phone_obj, mfa_enabled } = userObj
  // Finished steps stay in the list, because the percentage divides by its length. A missing
  // image, text or phone opens its step, but missing `locations` do not: only a list that is there
  // and empty does.
  const steps: ProfileStep[] = [
    {
      required: !image_hash,
      text: 'Add a profile image',
      path: '/account/avatar',
      qe: 'action:add-image',
      icon: 'icon-camera',
    },
    {
      required: !about,
      text: 'Add an about blurb',
      path: '/account/details',
      qe: 'action:add-about',
      icon: 'icon-edit',
    },
    {
      required: locations?.length === 0,
      text: 'Add a location',
      path: '/account/locations',
      qe: 'action:add-location',
      icon: 'icon-location',
    },
    {
      required: !mobile_phone_obj?.normalized,
      text: `Add ${mobile} phone`,
      path: '/account/details',
      qe: 'action:add-phone',
      icon: 'icon-call-phone',
    },
    {
      required: !isMicrosoftTeams && !mfa_enabled && !!userHasEmailPasswordAuth,
      text: 'Add multi-factor authentication',
      path: '/account/settings',
      qe: 'action:add-mfa',
      icon: 'icon-password',
      tmp: 'showMFA',
    },
  ]
  return steps
}

/** Gives the steps that the user's profile is missing, and how complete it is. */
export function useProfileSteps() {
  const root = useRoot<MainRoot>()
  const { i18n } = useI18n()

  const allProfileSteps = computed(() => stepsOf(root, i18n.value.mobile))
  /** False until the profile has loaded, because every step would seem open. */
  const isProfileKnown = computed(() => !!root.userObj.first_name)
  const profileSteps = computed(() =>
    allProfileSteps.value.filter(({ required }) => required && isProfileKnown.value),
  )
  // With two of the five steps open, 2 / 5 * 100 is 40, which gives 60. Until the profile has
  // loaded no step counts as open, so this gives 100; `isProfileKnown` tells the two cases apart.
  const profileStepsPercentageComplete = computed(() =>
    Math.floor(100 - (profileSteps.value.length / allProfileSteps.value.length) * 100),
  )
  const ignoreProfileSteps = computed({
    get: () => root.userAttr.features.includes(ignoreWord),
    // Setting only sends the change. The getter keeps its old value until `root.userAttr.features`
    // itself has changed.
    set(isIgnored) {
      const change = isIgnored ? root.userAttrAdd : root.userAttrRemove
      void change('feature', ignoreWord).then((reply) => root.succeeded(reply))
    },
  })
  return {
    allProfileSteps,
    isProfileKnown,
    profileSteps,
    profileStepsPercentageComplete,
    ignoreProfileSteps,
  }
}
