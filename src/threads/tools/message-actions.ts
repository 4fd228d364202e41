import type { InjectionKey, Ref } from 'vue'
import type { ThreadMessage } from '@/core/records/messages'
import type { ScrollBoxHandle, ScrollBoxOptions, ScrollTarget } from '@/shared/controls/scroll-box'
import type { Thread } from '../thread'
import type { LineTools, LineType, ToolOptions, ToolSwitches } from '../lines/display-line'

export type ToolOption = 'reply' | 'edit' | 'history' | 'delete' | 'close'

/** A message that the thread shows, with the tools that it offers. */
export interface PoolMessage {
  msg_id: number
  /** The stored message, which must not be changed here. */
  message: ThreadMessage
  type: LineType
  options: ToolOptions
  deleted: boolean
}

/** State of the tools of one thread screen. Changed in place. */
export interface ThreadToolStore {
  /** The visible messages, oldest first. */
  msgPool: PoolMessage[]
  /** The message that is being edited, with its index in the pool. */
  editMsgObj: (PoolMessage & { idx: number }) | null
  /** The text in the editor differs from the message. */
  editorDirty: true | null
  historyMsgObj: PoolMessage | null
  replyMsgObj: Pick<PoolMessage, 'msg_id'> | null
  toggledMsgDates: number[]
  /** The lines have been shown for the first time. */
  initLoaded: boolean
  /** Increases each time the lines have rendered. */
  drawings: number
}

export interface HighlightOptions extends ScrollBoxOptions {
  /** The key combination that discards the changes of the message; shown as a warning. */
  dirCmdWarn?: string
}

export interface DeletePromptOptions {
  yes?(): void
  no?(): void
  noText?: string
}

/** A stored file in a line or in the preview. */
export interface ThreadMediaItem {
  file_uid: string
  msgId: number
  canDelete?: boolean
}

/** The actions on the messages of one thread, shared by its screen, lines, editor, history and reply bar. */
export interface ThreadTools extends LineTools {
  ttStore: ThreadToolStore
  thread: Thread
  ttHandleButtonEvent(event: MouseEvent): void
  ttRunOption(option: ToolOption, message: PoolMessage, idx: number, event: Event): void
  /** Calls `proceed` at once, unless an edit would be lost. */
  ttEditCheck(proceed: () => void, keep?: () => void, mode?: 'prompt'): void
  /** Opens the editor for the next message in the direction of the key. */
  ttRequestEdit(event: KeyboardEvent): void
  ttFocusEditField(msg_id: number): void
  ttPromptDelete(message: PoolMessage, options?: DeletePromptOptions): void
  ttDeleteMediaItem(item: ThreadMediaItem, after?: () => void): void
  ttHighlightMsgItem(msg_id: number, options?: HighlightOptions): void
  ttRequestScrollTo(target?: ScrollTarget, options?: ScrollBoxOptions): void
}

/** What the screen of a thread provides to its tools. */
export interface ThreadToolsHost {
  thread: Thread
  scrollBox: Readonly<Ref<(ScrollBoxHandle & { $el: HTMLElement }) | null | undefined>>
  ttDisabled?(): ToolSwitches
  mediaPreviewGroup?: Ref<ThreadMediaItem[]>
}

export const threadToolsKey: InjectionKey<ThreadTools> = Symbol('threadTools')
