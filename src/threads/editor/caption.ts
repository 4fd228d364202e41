import type { MessageBody } from '@/core/records/messages'

const serversPart = /\s*\| (?:Uploaded|Deleted)/

/**
 * Whether the server says this about files: how many they are, or their names. People begin their captions with
 * "Uploaded" too, which nothing tells apart once the files have gone.
 */
export const isUploadSummary = (text: string, files?: MessageBody['attachedMedia']): boolean =>
  /^(?:Uploaded|Deleted) \d+ \S+$/.test(text) ||
  (/^(?:Uploaded|Deleted) /.test(text) &&
    (files?.length === 0 || !!files?.some(({ name }) => name && text.includes(name))))

/** What a person wrote to files, without what the server adds about them. */
export function parseMediaMessage(text: string, files?: MessageBody['attachedMedia']): string {
  const [caption = '', ...added] = text.split(serversPart)
  const isServers = !added.length && isUploadSummary(caption, files)
  return isServers ? '' : caption.replace(/\{subtext:[^}]*\}/g, '').trim()
}
