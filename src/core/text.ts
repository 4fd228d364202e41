/** Letters that Unicode does not decompose into a plain letter and a mark. */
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

/** Gives a text for searching, without accents and upper case: "alvarez" finds "Álvarez". */
export const searchable = (text: string): string =>
  text
    .toLowerCase()
    .normalize('NFD')
    .replace(/\p{M}/gu, '')
    .replace(/[æđðıłøœß’]/g, (letter) => plainLetters[letter]!)

export const wordsOf = (text?: string | null): string[] => text?.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? []

/** Whether two texts have the same words. Finds a sent text again that the server may have tidied. */
export const hasSameWords = (one?: string | null, other?: string | null): boolean =>
  wordsOf(one).join(' ') === wordsOf(other).join(' ')

/** Matches emoji and the symbols near them. The ranges are those used for stored messages. */
const emoji = /[\u00a9\u00ae\u2000-\u3300]|[\ud83c-\ud83e][\udc00-\udfff]/
const emojiMarker = '{emoji:'

/** Marks a text that holds nothing but emoji, so that it is drawn large. Applied before `processHtmlTags`. */
export const processEmoji = (text: string): string =>
  emoji.test(text) && !/[\u0022-\u007e]/.test(text) ? `${emojiMarker}${text}}` : text

export const revertEmoji = (text: string): string =>
  text.startsWith(emojiMarker) ? text.slice(emojiMarker.length, -1) : text

/** Gives the beginning of a text. A number at the cut is left out: "100 mg" must not read "10...". */
export const beginningOf = (text: string, length: number): string =>
  text.length > length ? text.slice(0, length + 1).replace(/(?:\d[\d.,/]*|[^])$/, '') : text

/** Removes surrounding white space, but keeps a tab at the beginning: the empty corner of a table. */
export const trimmed = (text = ''): string => text.replace(/^[^\S\t]+/, '').trimEnd()

export const processHtmlTags = (text: string): string => text.replaceAll('<', '&lt;').replaceAll('>', '&gt;')

export const revertHtmlTags = (text: string): string => text.replace(/&lt;/gi, '<').replace(/&gt;/gi, '>')

const tagNames = 'a|b|br|code|del|div|em|h[1-6]|hr|i|img|ins|li|mark|ol|p|pre|small|span|strong|sub|sup|u|ul'

/** A regular expression for tags in texts of servers and teams. "<six months" is not a tag. */
export const tag = `</?(?:${tagNames})(?:\\s[^<>]*)?/?>`

const markup = new RegExp(`(${tag}|&#?\\w+;)`, 'gi')

/** Gives a text with known tags and entities as markup; all other "<", ">" and "&" are escaped. */
export const withKnownTags = (text: string): string =>
  text
    .split(markup)
    .map((part, index) => (index % 2 ? part : processHtmlTags(part.replaceAll('&', '&amp;'))))
    .join('')

/** A mentioned name in Arabic or Hebrew letters, with Latin text behind it. */
const nameFromTheRight =
  /@([\p{sc=Arabic}\p{sc=Hebrew}]+(?: [\p{sc=Arabic}\p{sc=Hebrew}]+)*)(?=\P{L}*\p{sc=Latin})/gu

/** Gives a stored text without markup. Names written from right to left must not move a dose. */
export const notificationText = (text = ''): string =>
  text === '{emoji:thumbs-up}'
    ? '👍🏼'
    : revertHtmlTags(revertEmoji(text)).replace(nameFromTheRight, '@\u2068$1\u2069').replaceAll('\t', ' | ')

/** Removes marks of the writing direction, which can make an "exe" look like a "pdf". */
export const plainFileName = (name: string): string =>
  name.replace(/[\u061c\u200e\u200f\u202a-\u202e\u2066-\u2069]/g, '')

/** Prepares a text that the user sends. */
export const processText = (text: string): string => processHtmlTags(processEmoji(text))
