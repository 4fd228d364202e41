import { computed, ref, watch } from 'vue'
import { unique } from '@/core/list'
import type { Actionable, CaseRecord } from '@/core/records/cases'
import type { ThreadMessage } from '@/core/records/messages'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import { mentionedUids } from '@/threads/composer/mentions'

const mentionOf = ({ actionables }: CaseRecord, uid?: string): Actionable | undefined =>
  actionables.find(({ label, active, user_uid }) => active && label === 'CASE_MENTION' && user_uid === uid)

/**
 * The people who can be mentioned in the conversation about a case, and the to-dos that mentions create for
 * them.
 */
export function useCaseMentions(caseObj: () => CaseRecord, isChatInView: () => boolean) {
  const root = useRoot<MainRoot>()
  const me = () => root.userObj.user_uid!
  const { team_uid, case_id } = caseObj()

  const withAccess = ref<string[]>([])
  async function loadPeople() {
    const { data } = await root.teamCaseUsersWithAccess(team_uid!, case_id!)
    withAccess.value = data ?? []
  }
  const mentionsPool = computed(() =>
    unique([caseObj().user_uid!, ...withAccess.value])
      .filter((uid) => uid !== me())
      .map((uid) => root.knownUser(uid)),
  )

  const withdraw = (mention: Actionable) =>
    root.teamCaseEditActionable(team_uid!, case_id!, { ...mention, active: false })

  /**
   * Creates a to-do for each person that a message mentions, except for the case's creator and the user who
   * has claimed it, because they follow the case anyway.
   */
  async function noteMentions(message: ThreadMessage | undefined, text: string) {
    const { user_uid: creator, claimed_by } = caseObj()
    for (const user_uid of mentionedUids(text)) {
      const earlier = mentionOf(caseObj(), user_uid)
      if (earlier) await withdraw(earlier)
      if (!message || user_uid === creator || user_uid === claimed_by) continue
      const meta = { msg_id: message.msg_id }
      await root.teamCaseCreateActionable(team_uid!, case_id!, { user_uid, label: 'CASE_MENTION', meta })
    }
  }

  /** Completes the user's to-do once they see the conversation. */
  watch(
    () => (root.browserFocus && root.wsConnected && isChatInView() ? mentionOf(caseObj(), me()) : undefined),
    (mention) => mention && withdraw(mention),
    { immediate: true },
  )

  return { mentionsPool, loadPeople, noteMentions }
}
