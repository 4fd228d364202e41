import type { InjectionKey } from 'vue'
import type { MessageBody } from '@/core/records/messages'
import type { StoredFile } from '@/shared/files/preview/file-display'
import type { PreviewFile } from '@/shared/files/preview/preview-file'
import type { Thread } from '../thread'

/** How a message is drawn. `registry.ts` has the component of each type. */
export type LineType =
  | 'thread-line-text'
  | 'thread-line-log'
  | 'thread-line-medias'
  | 'thread-line-patient'
  | 'thread-line-call'
  | 'thread-line-daybreak'
  | 'thread-line-case'
  | 'thread-line-case-closing'

/** What can be done with a message. */
export type ToolOptions = Partial<Record<'pending' | 'history' | 'edit' | 'delete' | 'reply', boolean>>

/** The tools that a screen switches off. */
export type ToolSwitches = Partial<Record<'edit' | 'delete' | 'reply' | 'DISABLE_REPLY_FEATURE', boolean>>

/** When those whose reading stopped at a message read it, by user uid. */
export type ReadBy = Record<string, number>

/** One message of a line: its body and what the display knows about it. */
export interface LineEntry extends MessageBody {
  msg_id: number
  timestamp: number
  pending?: boolean
  /** Has earlier versions; `deleted` when its text was taken away as well. */
  edited?: boolean
  deleted?: boolean
  /** Nothing of it can be shown. */
  unreadable?: boolean
  /** The message that this one answers. */
  isReply?: number
  readBy?: ReadBy | null
  ttOptions?: ToolOptions
  ttDisabled?: ToolSwitches
  /** A request to join this team, which the viewer may decide. */
  manageTeamUid?: string
  no_preview?: boolean
}

interface LineBase {
  /** Id, author and time of the first message. */
  msg_id: number
  user_uid: string | null
  timestamp: number
  group_uid?: string | null
  team_uid?: string | null
  /** Nobody else is in the conversation. */
  isSolo?: boolean
  lastPatient?: boolean
  isGuestCase?: boolean
}

/** Messages that one person wrote in a row on one day, oldest first. */
export interface TextLine extends LineBase {
  type: 'thread-line-text' | 'thread-line-log'
  sectionMsgIds: number[]
  body: LineEntry[]
}

export interface SingleLine extends LineBase {
  type: Exclude<LineType, TextLine['type'] | 'thread-line-daybreak'>
  sectionMsgIds?: number[]
  body: LineEntry
}

export interface DaybreakLine {
  type: 'thread-line-daybreak'
  timestamp: number
}

/**
 * What a line component gets as `msg`.
 *
 * Lines and entries are never changed in place, neither by the display nor by a line. What stays the same stays the
 * same object, and so do the listeners that every line gets: only then are thousands of lines left alone when one
 * message, read mark or state changes.
 */
export type DisplayLine = TextLine | SingleLine | DaybreakLine

export interface LineProps<L extends DisplayLine = DisplayLine> {
  msg: L
}

/** A file that somebody shared in a message. */
export type LineFile = Omit<StoredFile, 'meta' | 'mime' | 'note'> &
  PreviewFile & {
    msgId: number
    /** It is the viewer's own, and the thread can be changed. */
    canDelete: boolean
  }

/** What lines ask the screen for. */
export interface LineEmits {
  /** A failed message is to be sent again, with its text as it is stored. */
  resend: [text: string, options: { resendMsgId: number }]
  /** The file that was pressed and all that the preview may show. */
  previewShow: [file_uid: string, files: LineFile[]]
  deleteMedia: [file: LineFile]
}

/** What the screen's thread tools share with its lines. The tools' own record holds more. */
export interface LineTools {
  /** Where the messages come from that others answer. */
  thread: Pick<Thread, 'known'>
  ttStore: {
    replyMsgObj: { msg_id: number } | null
    /** Messages whose date stands above their time. */
    toggledMsgDates: number[]
  }
  /** The tool bar of a message; constant markup that holds no text of anybody. */
  ttButtonHTML(options?: ToolOptions): string
  ttToggleMsgDate(msg_id: number): void
  /** Takes back a message that could not be sent, after a question. */
  ttDiscard(msg_id: number): void
  /** Scrolls to a message and marks it for a moment. */
  ttHighlightMsgItem(msg_id: number): void
}

/** Lines can also be drawn where there are no tools. */
export const lineToolsKey: InjectionKey<LineTools> = Symbol('lineTools')

/** Given by a screen that shows the thread small, beside a list of work. */
export const threadVariantKey: InjectionKey<'compact'> = Symbol('threadVariant')
