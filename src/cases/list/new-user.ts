import { ref } from 'vue'
import type { MainRoot } from '@/core/root'

/** The user whose closed cases have been loaded. Until then the user is not greeted as new. */
const lookedAtOf = ref<string>()

/** Loads the closed cases of a user without open ones, because they may have sent cases earlier. */
export async function lookAtClosed(root: MainRoot): Promise<void> {
  const { user_uid } = root.userObj
  const { error } = await root.getMyCaseGroups({ filters: { state: ['CLOSED'], createdByUser: true } })
  if (!error) lookedAtOf.value = user_uid
}

/** Whether the user has not sent a case yet. */
export const isNewSender = ({ onboardingStatusCases, userObj }: MainRoot): boolean =>
  onboardingStatusCases.isReady && !onboardingStatusCases.isDone && lookedAtOf.value === userObj.user_uid

/** Whether the user has neither sent nor received a case yet. */
export const isNewToCases = (root: MainRoot): boolean =>
  isNewSender(root) && !root.myClaimedAndIncomingCases.length
