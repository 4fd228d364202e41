const tables = /(?:^[^\t\r\n]*\t.*(?:\r?\n|$)){2,}/gm
const tags = /<[^>]*[^/>]>/g
const emptyTags = /<(\w+)[^>]*><\/\1>/g

/** Whether neighbouring lines have tabs. */
export const hasTable = (text: string): boolean => text.includes('\t') && text.search(tables) >= 0

/**
 * Converts neighbouring lines with tabs to a table, because doses could otherwise appear under the wrong
 * heading. Takes escaped text. Formats that span several cells apply to each of them.
 */
export function withTables(markup: string): string {
  if (!hasTable(markup)) return markup
  const open: string[] = []
  const part = (text: string) => {
    const before = open.join('')
    for (const [tag] of text.matchAll(tags))
      if (tag.startsWith('</')) open.pop()
      else open.push(tag)
    const after = open.map((tag) => tag.replace(/<(\w+).*/, '</$1>')).reverse()
    return (before + text + after.join('')).replace(emptyTags, '')
  }
  const row = (line: string) => {
    const cells = line.split('\t').map((cell) => `<span>${part(cell)}</span>`)
    return `<span>${cells.join('\t')}</span>`
  }

  let result = ''
  let position = 0
  for (const { 0: lines, index } of markup.matchAll(tables)) {
    result += part(markup.slice(position, index))
    position = index + lines.length
    result += `<span class="tabbed"><span>${lines.replace(/.+/g, row)}</span></span>`
  }
  return result + part(markup.slice(position))
}
