import { computed } from 'vue'
import { ChatThreadGroups } from '@/core/records/messages'
import type { CaseRecord } from '@/core/records/cases'
import type { CaseThread } from '@/core/store/chat-lists'
import { useLoad } from '@/core/use-load'
import type { GuestRoot } from '../root'

/** Gives the subject of a case, or "Chat" if it has none. */
export const subjectOf = (one?: Pick<CaseRecord, 'subject'>): string => one?.subject || 'Chat'

/** Gives the case of a chat and what the guest may do with it. */
export function useGuestCase(root: GuestRoot, team_uid: string, group_uid: string) {
  const { isAnswered, hasFailed, load } = useLoad(async () => {
    const { error } = await root.getMyChatGroups({ group_uid, filters: { createdByUser: true } })
    return !error
  })

  const caseThread = computed(() => {
    const group = ChatThreadGroups(root.chatThreadGroupsStore).get(group_uid) as CaseThread | undefined
    return group?.is_case && group.creator_uid ? group : undefined
  })
  const caseObj = computed(() => {
    const { cases = [] } = caseThread.value ?? {}
    return cases.find((one) => one.team_uid === team_uid) ?? cases[0]
  })
  const isClosed = computed(() => caseObj.value?.state === 'CLOSED')
  const hasAccess = computed(
    () => !!caseThread.value?.cases.some((one) => one.teams_with_access.includes(team_uid)),
  )
  /** Whether the guest may see the chat; some teams hide closed ones. */
  const canView = computed(() => !!caseThread.value && !(isClosed.value && root.hideClosedGuestCases))

  const loadState = computed(() => {
    if (canView.value && caseObj.value?.date_created) return 'OK'
    return isAnswered.value ? 'NOT_FOUND' : 'LOAD'
  })

  return { caseThread, caseObj, isClosed, hasAccess, loadState, hasFailed, load }
}
