import type { MessageBody } from '@/core/records/messages'
import { displayFileObj } from '@/shared/files/preview/file-display'
import { uploaderText } from '@/shared/files/upload/uploader'
import { isUploadSummary } from '../editor/caption'
import type { LineEntry, LineFile } from './display-line'

const uploaded = ' | Uploaded'

/** Splits the text of a message with files into the user's note and the server's summary. */
export function messageStrings({
  message = '',
  subtext = '',
  attachedMedia,
}: Pick<MessageBody, 'message' | 'subtext' | 'attachedMedia'>) {
  const [note = '', summary, ...more] = message.split(uploaded)
  if (summary !== undefined && !more.length) return { note, summary: `Uploaded${summary}` }
  if (isUploadSummary(message, attachedMedia)) return { note: '', summary: message }
  return { note: message, summary: subtext }
}

/** Gives the files of a message for its tiles and for the preview. */
export function lineFiles(entry: LineEntry, author: string | null, viewer?: string): LineFile[] {
  const { note } = messageStrings(entry)
  return (entry.attachedMedia ?? [])
    .filter((file) => file.file_uid && !file.deleted)
    .map((file) => ({
      ...displayFileObj(file),
      file_uid: file.file_uid!,
      note,
      msgId: entry.msg_id,
      canDelete: !!author && author === viewer && !entry.ttDisabled?.edit,
      uploader: uploaderText(author),
    }))
}
