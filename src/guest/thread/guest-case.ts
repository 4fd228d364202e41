import { computed, ref } from 'vue'
import { ChatThreadGroups } from '@/core/records/messages'
import type { CaseRecord } from '@/core/records/cases'
import type { CaseThread } from '@/core/store/chat-lists'
import { useWhen } from '@/core/use-when'
import type { GuestRoot } from '../root'

/** Some chats begin without one. */
export const subjectOf = (one?: Pick<CaseRecord, 'subject'>): string => one?.subject || 'Chat'

/** The case of a chat and what the guest may do with it. */
export function useGuestCase(root: GuestRoot, team_uid: string, group_uid: string) {
  /** The server has said whether the chat is there. */
  const isAnswered = ref(false)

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
  /** Some teams hide from guests what is over. */
  const canView = computed(() => !!caseThread.value && !(isClosed.value && root.hideClosedGuestCases))

  const loadState = computed(() => {
    if (canView.value && caseObj.value?.date_created) return 'OK'
    return isAnswered.value ? 'NOT_FOUND' : 'LOAD'
  })

  const isRefused = ref(false)
  async function load() {
    isRefused.value = false
    const { error } = await root.getMyChatGroups({ group_uid, filters: { createdByUser: true } })
    if (error) isRefused.value = true
    else isAnswered.value = true
  }
  useWhen('connected', load)
  if (root.wsConnected) void load()

  return { caseThread, caseObj, isClosed, hasAccess, loadState, isRefused, load }
}
