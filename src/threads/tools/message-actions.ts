import type { InjectionKey, Ref } from 'vue'
import type { ThreadMessage } from '@/core/records/messages'
import type { ScrollBoxHandle, ScrollBoxOptions, ScrollTarget } from '@/shared/controls/scroll-box'
import type { Thread } from '../thread'
import type { LineTools, LineType, ToolOptions, ToolSwitches } from '../lines/display-line'

export type ToolOption = 'reply' | 'edit' | 'history' | 'delete' | 'close'

/** A message that the thread shows, and what can be done with it. */
export interface PoolMessage {
  msg_id: number
  /** As it is stored; nobody changes it here. */
  message: ThreadMessage
  type: LineType
  options: ToolOptions
  deleted: boolean
}

/** One record for each thread screen, changed in place by whoever gets it. */
export interface ThreadToolStore {
  /** The visible messages, oldest first. */
  msgPool: PoolMessage[]
  /** The message that is being edited, and its place in the pool. */
  editMsgObj: (PoolMessage & { idx: number }) | null
  /** What is written in the editor differs from the message. */
  editorDirty: true | null
  historyMsgObj: PoolMessage | null
  replyMsgObj: Pick<PoolMessage, 'msg_id'> | null
  toggledMsgDates: number[]
  /** The thread has built its first list. */
  initLoaded: boolean
  /** Rises whenever lines have been drawn anew. */
  drawings: number
}

export interface HighlightOptions extends ScrollBoxOptions {
  /** A key combination that would discard the changes of the message. */
  dirCmdWarn?: string
}

export interface DeletePromptOptions {
  yes?(): void
  no?(): void
  noText?: string
}

/** A stored file as the lines and the preview show it. */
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
  /** Goes on at once unless an edit would be lost. */
  ttEditCheck(proceed: () => void, keep?: () => void, mode?: 'prompt'): void
  /** Moves between the messages that can be edited. */
  ttRequestEdit(event: KeyboardEvent): void
  ttFocusEditField(msg_id: number): void
  ttPromptDelete(message: PoolMessage, options?: DeletePromptOptions): void
  ttDeleteMediaItem(item: ThreadMediaItem, after?: () => void): void
  ttHighlightMsgItem(msg_id: number, options?: HighlightOptions): void
  ttRequestScrollTo(target?: ScrollTarget, options?: ScrollBoxOptions): void
}

/** What the screen of a thread gives to its tools. */
export interface ThreadToolsHost {
  thread: Thread
  scrollBox: Readonly<Ref<(ScrollBoxHandle & { $el: HTMLElement }) | null | undefined>>
  ttDisabled?(): ToolSwitches
  mediaPreviewGroup?: Ref<ThreadMediaItem[]>
}

export const threadToolsKey: InjectionKey<ThreadTools> = Symbol('threadTools')
