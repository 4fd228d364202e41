/** What the main app's frame remembers: list filters, focus mode, pinned conversations, menus. */
export interface UiStateStore {
  readonly focusMode: boolean
  /** Also called when a pinned conversation is archived or left. */
  unpinMsgGroup(group_uid: string): Promise<void>
}
