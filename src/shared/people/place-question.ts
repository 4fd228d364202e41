import type { Root } from '@/core/root'
import { processHtmlTags } from '@/core/text'
import type { PromptOptions } from '../dialogs/prompt'

interface Place {
  user_uid: string
  level: string
}

/**
 * Gives the options for a question about a member: the question is withdrawn when the member's level changes.
 */
export function whilePlaceStays(
  root: Root,
  { user_uid, level }: Place,
  people: () => Place[],
): Pick<PromptOptions, 'while' | 'outdated'> {
  const isMe = user_uid === root.userObj.user_uid
  const whose = isMe ? 'Your' : `${processHtmlTags(root.knownUser(user_uid).fullName)}'s`
  return {
    while: () => people().find((one) => one.user_uid === user_uid)?.level === level,
    outdated: `${whose} membership has changed meanwhile`,
  }
}
