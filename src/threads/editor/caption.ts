const serversPart = /\s*\| (?:Uploaded|Deleted)/

/** What a person wrote to files, without what the server adds about them. */
export function parseMediaMessage(text: string): string {
  const [caption = '', ...added] = text.split(serversPart)
  const isServers = !added.length && /^(?:Uploaded|Deleted)/.test(caption)
  return isServers ? '' : caption.replace(/\{subtext:[^}]*\}/g, '').trim()
}
