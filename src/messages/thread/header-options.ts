/*
 * Builds the header menu as a computed list, so that managing is disabled for notes, after removal
 * and while an invitation is unanswered.
 */
import { computed } from 'vue'
import type { ChatGroup } from '@/core/records/messages'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'
import type { MenuOption } from '@/shared/controls/menu-option'
import { needsApproval } from './conversation'

/** Gives the options in the header of a conversation. */
export function useHeaderOptions(group: () => ChatGroup) {
  const root = useRoot<MainRoot>()
  // The group is read at the tap; the screen must match a path in the routes.
  const open = (screen: string) => root.$router.push(`/messages/${group().group_uid}/${screen}`)

  return computed((): MenuOption[] => [
    {
      text: 'Manage Chat',
      icon: 'icon-settings',
      disabled: !!group().solo || !!group()._myRemoved || !!needsApproval(root, group()),
      tap: () => open('manage'),
    },
    { text: 'Files Manager', icon: 'icon-files', tap: () => open('files') },
  ])
}
