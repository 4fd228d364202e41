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

/** The tools that a message offers. */
export type ToolOptions = Partial<Record<'pending' | 'history' | 'edit' | 'delete' | 'reply', boolean>>

/** The tools that a screen switches off. */
export type ToolSwitches = Partial<Record<'edit' | 'delete' | 'reply' | 'DISABLE_REPLY_FEATURE', boolean>>

/** The users who have read up to this message, with the time, by user uid. */
export type ReadBy = Record<string, number>

/** One message of a line: its body and what the display knows about it. */
export interface LineEntry extends MessageBody {
  msg_id: number
  timestamp: number
  pending?: boolean
  /** Has earlier versions; `deleted` when its text was taken away as well. */
  edited?: boolean
  deleted?: boolean
  /** This client can show nothing of it. */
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
  /** The user is the only member of the conversation. */
  isSolo?: boolean
  lastPatient?: boolean
  isGuestCase?: boolean
}

/** Messages that one user wrote in a row on one day, oldest first. */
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
 * Lines and entries are never changed in place. Unchanged ones stay the same objects, and so do the listeners
 * of every line, so that one change does not render thousands of lines again.
 */
export type DisplayLine = TextLine | SingleLine | DaybreakLine

export interface LineProps<L extends DisplayLine = DisplayLine> {
  msg: L
}

/** A file that a user has shared in a message. */
export type LineFile = Omit<StoredFile, 'meta' | 'mime' | 'note'> &
  PreviewFile & {
    msgId: number
    /** The file is the viewer's own, and the thread can be changed. */
    canDelete: boolean
  }

/** The events with which lines ask the screen for something. */
export interface LineEmits {
  /** Sends a failed message again, with its text as it is stored. */
  resend: [text: string, options: { resendMsgId: number }]
  /** The file that the user pressed, and all files that the preview may show. */
  previewShow: [file_uid: string, files: LineFile[]]
  deleteMedia: [file: LineFile]
}

/** The part of the screen's thread tools that lines use. */
export interface LineTools {
  /** Gives the messages that others answer. */
  thread: Pick<Thread, 'known'>
  ttStore: {
    replyMsgObj: { msg_id: number } | null
    /** Messages that show their date above the time. */
    toggledMsgDates: number[]
  }
  /** Gives the tool bar of a message: constant markup without any user input. */
  ttButtonHTML(options?: ToolOptions): string
  ttToggleMsgDate(msg_id: number): void
  /** Discards a message that could not be sent, after the user has confirmed. */
  ttDiscard(msg_id: number): void
  /** Scrolls to a message and marks it for a moment. */
  ttHighlightMsgItem(msg_id: number): void
}

/** Lines can also be drawn where there are no tools. */
export const lineToolsKey: InjectionKey<LineTools> = Symbol('lineTools')

/** Provided by a screen that shows a small thread beside a work list. */
export const threadVariantKey: InjectionKey<'compact'> = Symbol('threadVariant')
