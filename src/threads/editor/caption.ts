import type { MessageBody } from '@/core/records/messages'

const serversPart = /\s*\| (?:Uploaded|Deleted)/

/**
 * Whether the server wrote this text about files: it has their number or their names. Captions of users may
 * begin with "Uploaded" too; without the files they cannot be told apart.
 */
export const isUploadSummary = (text: string, files?: MessageBody['attachedMedia']): boolean =>
  /^(?:Uploaded|Deleted) \d+ \S+$/.test(text) ||
  (/^(?:Uploaded|Deleted) /.test(text) &&
    (files?.length === 0 || !!files?.some(({ name }) => name && text.includes(name))))

/** Gives the caption that the user wrote, without what the server adds. */
export function parseMediaMessage(text: string, files?: MessageBody['attachedMedia']): string {
  const [caption = '', ...added] = text.split(serversPart)
  const isServers = !added.length && isUploadSummary(caption, files)
  return isServers ? '' : caption.replace(/\{subtext:[^}]*\}/g, '').trim()
}
