import type { ComputedRef } from 'vue'
import { computed, reactive, toRaw } from 'vue'
import type { NoteReader } from '@/core/records/closing-note'
import { hidesNote } from '@/core/records/closing-note'
import type { MessageBody, ThreadMessage } from '@/core/records/messages'
import { kindOf } from '@/core/records/messages'
import { parseMediaMessage } from '../editor/caption'
import type { LineEntry, LineType, ToolOptions, ToolSwitches } from '../lines/display-line'
import { lineTypeOf } from '../lines/registry'
import type { PoolMessage } from '../tools/message-actions'

/** A message as the thread shows it. It stays the same object while nothing about it changes. */
export interface VisibleMessage extends PoolMessage {
  entry: LineEntry
  /** Start of the day in the time zone of the viewer. */
  day: number
  /** Stays the same when the server confirms a message that was sent from here. */
  key: number
}

export interface Viewer extends NoteReader {
  /** The team whose members the viewer manages. */
  managesTeam?: string
  ttDisabled: ToolSwitches
}

const thumbsUp = '{emoji:thumbs-up}'
const canBeAnswered: LineType[] = [
  'thread-line-case',
  'thread-line-text',
  'thread-line-medias',
  'thread-line-case-closing',
]

/** Guests see no internal messages of the team, except for their own closing notes. */
function isForGuest(guest: Viewer, message: ThreadMessage): boolean {
  const kind = kindOf(message.body)
  const isOwnNote = !!kind?.isClosingNote && message.user_uid === guest.user_uid
  return message.body.type !== null && (kind?.forGuests !== false || isOwnNote)
}

const dayOf = (timestamp: number) => new Date(timestamp).setHours(0, 0, 0, 0)

function optionsOf(message: ThreadMessage, type: LineType, deleted: boolean, viewer: Viewer): ToolOptions {
  if (hidesNote(viewer, message)) return {}
  const { body, history, user_uid, msg_id, key } = message
  // The server's id of a message arrives a little later; until then the message counts as pending.
  const pending = message.pending || msg_id === key
  const { ttDisabled } = viewer
  const text = body.message?.trim() ?? ''
  const isThumbsUp = text === thumbsUp
  const isWriting =
    type === 'thread-line-medias' ||
    type === 'thread-line-case-closing' ||
    (type === 'thread-line-text' && !body.type)
  const isOwn = !deleted && !pending && !!user_uid && user_uid === viewer.user_uid && isWriting
  const mayReply = !ttDisabled.DISABLE_REPLY_FEATURE && !ttDisabled.reply && !deleted
  return {
    ...(pending && { pending }),
    ...(history?.length && { history: true }),
    ...(isOwn && !ttDisabled.edit && !isThumbsUp && { edit: true }),
    ...(isOwn && !ttDisabled.edit && !ttDisabled.delete && { delete: true }),
    ...(mayReply && (isThumbsUp || canBeAnswered.includes(type)) && { reply: true }),
  }
}

/** Whether the body has nothing that this client can show. */
function isUnreadable(body: MessageBody) {
  const { message, logs, attachedMedia, attachedPatient, callObj } = body
  const parts = [message?.trim(), logs, attachedMedia, attachedPatient, callObj]
  return !kindOf(body) && !parts.flat().some(Boolean)
}

/** Whether the text and all files of a message were deleted. The thread still shows that there was one. */
export function isDeleted({ body, history }: Pick<ThreadMessage, 'body' | 'history'>): boolean {
  const { attachedMedia } = body
  const message = body.message ?? ''
  const hasFiles = attachedMedia?.some((file) => !file.deleted)
  const text = lineTypeOf(body) === 'thread-line-medias' ? parseMediaMessage(message, attachedMedia) : message
  return !!history?.length && !hasFiles && !text.trim()
}

function show(message: ThreadMessage, viewer: Viewer): VisibleMessage {
  const { msg_id, timestamp, body, history, pending } = message
  const edited = !!history?.length
  const unreadable = !edited && isUnreadable(body)
  const type = unreadable ? 'thread-line-text' : lineTypeOf(body)
  const deleted = isDeleted(message)
  const options = unreadable ? {} : optionsOf(message, type, deleted, viewer)
  const entry: LineEntry = {
    ...body,
    // The readers are added later; a sender must not be able to set them.
    readBy: undefined,
    msg_id,
    timestamp,
    pending,
    edited,
    deleted,
    unreadable,
    isReply: body.meta?.reply,
    ttOptions: options,
    ttDisabled: viewer.ttDisabled,
    ...(viewer.managesTeam && body.type === 'TEAM_PENDING_JOIN' && { manageTeamUid: viewer.managesTeam }),
  }
  return { msg_id, message, type, options, deleted, entry, day: dayOf(timestamp), key: message.key ?? msg_id }
}

/** Messages are cached in groups of this many ids. */
const chunkSize = 100

/**
 * Gives the messages of a thread as the viewer sees them. Unchanged messages stay the same objects. When one
 * message changes, only those of its group are compared again.
 */
export function createMessageView() {
  const shown = new WeakMap<ThreadMessage, { state: unknown[]; visible: VisibleMessage }>()
  let chunks = new Map<
    number,
    { items: ThreadMessage[]; viewer: Viewer; visible: ComputedRef<VisibleMessage[]> }
  >()

  function look(message: ThreadMessage, viewer: Viewer): VisibleMessage {
    // Parts of a stored message are replaced, never changed, so that comparing these is enough.
    const { body, pending, history, timestamp, msg_id } = reactive(message)
    const state = [toRaw(body), pending, history?.length, timestamp, msg_id, viewer]
    const known = shown.get(message)
    if (known?.state.every((part, index) => part === state[index])) return known.visible
    const visible = show(message, viewer)
    shown.set(message, { state, visible })
    return visible
  }

  return (list: ThreadMessage[], viewer: Viewer): VisibleMessage[] => {
    // Makes the caller follow which messages are added, removed or moved, without reading any of them.
    list.some(() => true)
    const parts = new Map<number, ThreadMessage[]>()
    for (const message of toRaw(list)) {
      const part = Math.floor(message.msg_id / chunkSize)
      const items = parts.get(part)
      if (items) items.push(toRaw(message))
      else parts.set(part, [toRaw(message)])
    }

    const next: typeof chunks = new Map()
    for (const [part, items] of parts) {
      const known = chunks.get(part)
      const isSame =
        known?.viewer === viewer &&
        known.items.length === items.length &&
        known.items.every((item, index) => item === items[index])
      const visible = () =>
        items
          .filter((message) => !viewer.is_guest || isForGuest(viewer, reactive(message)))
          .map((message) => look(message, viewer))
      next.set(part, isSame ? known : { items, viewer, visible: computed(visible) })
    }
    chunks = next
    return [...chunks.values()].flatMap(({ visible }) => visible.value)
  }
}
