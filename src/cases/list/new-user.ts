import { ref } from 'vue'
import type { MainRoot } from '@/core/root'

/** Whose closed cases have been looked at: nobody is greeted as new before. */
const lookedAtOf = ref<string>()

/** For a user who seems to have sent no case. */
export async function lookAtClosed(root: MainRoot): Promise<void> {
  const { user_uid } = root.userObj
  const { error } = await root.getMyCaseGroups({ filters: { state: ['CLOSED'], createdByUser: true } })
  if (!error) lookedAtOf.value = user_uid
}

/** Has not sent a case yet. */
export const isNewSender = ({ onboardingStatusCases, userObj }: MainRoot): boolean =>
  onboardingStatusCases.isReady && !onboardingStatusCases.isDone && lookedAtOf.value === userObj.user_uid

/** Has neither sent nor received one. */
export const isNewToCases = (root: MainRoot): boolean =>
  isNewSender(root) && !root.myClaimedAndIncomingCases.length
