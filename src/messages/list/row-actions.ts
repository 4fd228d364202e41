/*
 * Decides which of leaving, archiving and restoring a conversation allows, and carries them out.
 * Leaving asks first and may go on to archive; restoring asks only when the chat is locked, and
 * then unlocks it before it is unhidden. The prompts use the same conditions in their "while"
 * option.
 */
import type { ChatGroup } from '@/core/records/messages'
import { stayAt } from '@/core/per-root'
import type { MainRoot } from '@/core/root'
import { processHtmlTags } from '@/core/text'
import { naming } from '@/shared/forms/submit'

/**
 * With three members the user can leave, with two they cannot.
 */
export const canLeave = ({ isArchived, members, _myRemoved }: ChatGroup) =>
  !isArchived && members.length > 2 && !_myRemoved

/** Whether a conversation can be archived. The help conversation cannot while it is the only one. */
export const canArchive = (root: MainRoot, { isArchived, solo }: ChatGroup) =>
  !isArchived && !solo && root.onboardingStatusMessages.isDone

export const canRestore = ({ isArchived, _myRemoved }: ChatGroup) => !!isArchived && !_myRemoved

export function leaveGroup(root: MainRoot, group: ChatGroup): void {
  const { group_uid } = group
  const { $inner, yes } = root.$prompt.yesNo(
    'Leave Group?',
    `You will no longer be able<br>to participate in this group chat<br>
      <label><input type="checkbox"> Also Archive Chat?</label>`,
    {
      about: group._label,
      destructive: true,
      while: () => canLeave(group),
      outdated: 'This chat has changed meanwhile',
    },
  )
  yes(async () => {
    // Read before the first await, while the answered prompt is at hand.
    const alsoArchive = $inner.querySelector('input')!.checked
    const rm_user_uid = root.userObj.user_uid!
    // Taken before the request, so that the archiving afterwards depends on whether it still
    // holds.
    const isHere = stayAt(root)
    const hasLeft = root.succeeded(
      naming(group._label, await root.chatGroupRemoveMember({ group_uid, rm_user_uid })),
    )
    // A failed leave must not archive the chat, as the user would still be a member.
    if (hasLeft && alsoArchive && isHere()) await archiveGroup(root, group)
  })
}

export async function archiveGroup(root: MainRoot, { group_uid, _label }: ChatGroup) {
  root.succeeded(naming(_label, await root.groupChatHide({ group_uid })))
}

export async function restoreGroup(root: MainRoot, group: ChatGroup) {
  const {
    group_uid,
    _locked,
    _members: [other],
  } = group
  const unhide = async () => root.succeeded(naming(group._label, await root.ifChatHiddenUnhide(group_uid)))
  if (!_locked) return unhide()
  // Empty when the other member is missing or has not locked the chat; the prompt then gives no
  // reason.
  const locker = other?.locked && processHtmlTags(root.knownUser(other.user_uid).first_name)
  const reason = locker && `<b>${locker}</b> has locked this chat<br>both members must unlock to chat`
  root.$prompt
    .yesNo('Unlock and Restore chat?', reason || undefined, {
      while: () => canRestore(group),
      outdated: 'This chat has changed meanwhile',
    })
    .yes(async () => {
      const isHere = stayAt(root)
      // The chat stays hidden if the unlocking fails.
      if (root.succeeded(await root.chatGroupLock({ lock: false, group_uid })) && isHere()) await unhide()
    })
}
