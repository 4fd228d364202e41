import { withTables } from './tables'

/**
 * A mark counts only at the edge of a word, and an asterisk never where it multiplies: "500mg*3 days" and
 * "(140-80)*70*(1.04)" are not bold, the record number "AB_12_34" is not italic, and a list with an asterisk
 * before each line stays a list.
 */
const wordCharacter = '\\p{L}\\p{N}'
const notBetweenNumbers = (unit = '') => `(?<!\\d\\s*${unit}\\*+(?=\\s*\\d))`
/** An asterisk also multiplies after a unit, as in "10 mg *2". */
const unit = '(?:(?:m?c?g|µg|ng|m[lL]|[lL]|mmol|IU|units?|tab(?:let)?s?|cap(?:sule)?s?|puffs?|drops?)\\s*)?'
const opening = (mark: string) =>
  `(?<![${wordCharacter})\\]%${mark}])${mark}{1,2}(?![\\s${mark})])${notBetweenNumbers(unit)}`
const closing = (mark: string, count = 1) =>
  new RegExp(`(?<![\\s${mark}])${mark}{${count}}(?![${wordCharacter}${mark}])${notBetweenNumbers()}`, 'gu')

/** Whether a text has no words, as in the form "BP _/_". */
const isOnlyMarks = (text: string) => /^[\s!-/:-@[-`{-~]*$/.test(text)

interface Format {
  end: RegExp
  /** Code is not formatted further. */
  isCode?: boolean
  wrap(text: string): string
}

const bold = (text: string) => `<strong>${text}</strong>`

const formats: Record<string, Format> = {
  '```': {
    end: /```/g,
    isCode: true,
    wrap: (text) => `<code class="block code-highlight">${text.replace(/^\n/, '')}</code>`,
  },
  '`': { end: closing('`'), isCode: true, wrap: (text) => `<code class="code-highlight">${text}</code>` },
  '**': { end: closing('\\*', 2), wrap: bold },
  '*': { end: closing('\\*'), wrap: bold },
  '~~': { end: closing('~', 2), wrap: (text) => `<s class="strike">${text}</s>` },
  _: { end: closing('_'), wrap: (text) => `<em>${text}</em>` },
  // Text between two of them is not formatted.
  '#': { end: /(?<=.)#/g, isCode: true, wrap: (text) => `#${text}#` },
}

const openings = new RegExp(['```', '(?<=.)#', ...['`', '\\*', '~', '_'].map(opening)].join('|'), 'gu')

function formatSpans(text: string, outerMarks: string[] = []): string {
  const unclosed = new Set(outerMarks)
  let result = ''
  let position = 0
  for (const { 0: mark, index } of text.matchAll(openings)) {
    const format = formats[mark]
    if (!format || index < position || unclosed.has(mark)) continue
    const start = index + mark.length
    format.end.lastIndex = start + 1
    const end = format.end.exec(text)
    if (!end) {
      unclosed.add(mark)
      continue
    }
    const inner = text.slice(start, end.index)
    if (!format.isCode && isOnlyMarks(inner)) continue
    result += text.slice(position, index)
    position = end.index + mark.length
    result += format.wrap(format.isCode ? inner : formatSpans(inner, [...outerMarks, mark]))
  }
  return result + text.slice(position)
}

/** Formats escaped text: bold, italic, struck and code, headings, rules and tables. */
export function markdown(text: string): string {
  if (!/[`*~_#]|---/.test(text)) return withTables(text)
  const formatted = formatSpans(text)
    // Keeps the "#", because it also means "fracture".
    .replace(/^#.*$/gm, '<strong class="hn">$&</strong>')
    .replace(/^[^\S\n]*-{3,}\n/gm, '<hr />')
  return withTables(formatted)
}
