/** Letters that are no plain letter with a mark on it. */
const plainLetters: Record<string, string> = {
  æ: 'ae',
  đ: 'd',
  ð: 'd',
  ı: 'i',
  ł: 'l',
  ø: 'o',
  œ: 'oe',
  ß: 'ss',
  '’': "'",
}

/** How names are compared with what somebody searches: "alvarez" finds "Álvarez". */
export const searchable = (text: string): string =>
  text
    .toLowerCase()
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .replace(/[æđðıłøœß’]/g, (letter) => plainLetters[letter]!)

export const wordsOf = (text?: string | null): string[] => text?.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []

/** For finding again what was sent: the server may have tidied its text. */
export const hasSameWords = (one?: string | null, other?: string | null): boolean =>
  wordsOf(one).join(' ') === wordsOf(other).join(' ')

/** Emoji and the marks near them; code units from U+2000 on, as stored messages have always been tested. */
const emoji = /[\u00a9\u00ae\u2000-\u3300]|[\ud83c-\ud83e][\udc00-\udfff]/
const emojiMarker = '{emoji:'

/** Marks a text that holds nothing but emoji, so that it is drawn large. Applied before `processHtmlTags`. */
export const processEmoji = (text: string): string =>
  emoji.test(text) && !/[\u0022-\u007e]/.test(text) ? `${emojiMarker}${text}}` : text

export const revertEmoji = (text: string): string =>
  text.startsWith(emojiMarker) ? text.slice(emojiMarker.length, -1) : text

/** The first letters of a text. A number at the cut is left out: "100 mg" must not read "10...". */
export const beginningOf = (text: string, length: number): string =>
  text.length > length ? text.slice(0, length + 1).replace(/(?:\d[\d.,/]*|[^])$/, '') : text

/** Without the blanks around it. A tab at the beginning is the empty corner of a table. */
export const trimmed = (text = ''): string => text.replace(/^[^\S\t]+/, '').trimEnd()

export const processHtmlTags = (text: string): string => text.replaceAll('<', '&lt;').replaceAll('>', '&gt;')

export const revertHtmlTags = (text: string): string => text.replace(/&lt;/gi, '<').replace(/&gt;/gi, '>')

const tagNames = 'a|b|br|code|del|div|em|h[1-6]|hr|i|img|ins|li|mark|ol|p|pre|small|span|strong|sub|sup|u|ul'

/** What is markup in the texts of servers and teams, as the source of an expression: "<six months" is not. */
export const tag = `</?(?:${tagNames})(?:\\s[^<>]*)?/?>`

const markup = new RegExp(`(${tag}|&#?\\w+;)`, 'gi')

/** A text that may hold markup, with every other "<" as it was written. */
export const withKnownTags = (text: string): string =>
  text
    .split(markup)
    .map((part, index) => (index % 2 ? part : processHtmlTags(part.replaceAll('&', '&amp;'))))
    .join('')

/** A mentioned name in such letters, with other text behind it. */
const nameFromTheRight =
  /@([\p{sc=Arabic}\p{sc=Hebrew}]+(?: [\p{sc=Arabic}\p{sc=Hebrew}]+)*)(?=\P{L}*\p{sc=Latin})/gu

/** A stored text where there is no markup. No dose leaves its place beside a name from the right, or in a table. */
export const notificationText = (text = ''): string =>
  text === '{emoji:thumbs-up}'
    ? '👍🏼'
    : revertHtmlTags(revertEmoji(text)).replace(nameFromTheRight, '@\u2068$1\u2069').replaceAll('\t', ' | ')

/** Marks of the writing direction can make an "exe" look like a "pdf". */
export const plainFileName = (name: string): string =>
  name.replace(/[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/g, '')

/** What every text that a person sends goes through. */
export const processText = (text: string): string => processHtmlTags(processEmoji(text))
