import { revertEmoji, revertHtmlTags } from '@/core/text'
import { escapeText } from '../text/links'

/** Follows an inserted mention, so that the caret can be placed there. */
const zeroWidthSpace = '\u200b'

export const isBlank = (text: string): boolean => /^[\s\u200b]*$/.test(text)

/**
 * Gives the text that the field shows, with the tokens of its mentions. Browsers write a line break as a
 * character, an element or a block. At the end of a block it shows no line and does not count.
 */
export function textOfField(field: Node): string {
  let text = ''
  let line: 'none' | 'open' | 'ended' = 'none'

  const write = (part: string) => {
    text += line === 'ended' ? `\n${part}` : part
    line = 'open'
  }
  const breakLine = () => {
    write('')
    line = 'ended'
  }
  const endBlock = () => {
    if (line === 'open') line = 'ended'
  }
  const read = (node: Node) => {
    if (node.nodeType === Node.TEXT_NODE) {
      for (const [i, part] of node.nodeValue!.split('\n').entries()) {
        if (i) breakLine()
        if (part) write(part)
      }
    } else if (node.nodeName === 'BR') {
      breakLine()
    } else {
      const isBlock = /^(DIV|P)$/.test(node.nodeName)
      if (isBlock) endBlock()
      node.childNodes.forEach(read)
      if (isBlock) endBlock()
    }
  }
  field.childNodes.forEach(read)
  return text.replaceAll(zeroWidthSpace, '') && text
}

/** Markup of a mention that cannot be edited. Its text content is the token that it stands for. */
const chip = (attributes: string, before: string, shown: string) =>
  `<span contenteditable="false" ${attributes}><span hidden>${before}</span>${shown}<span hidden>}</span></span>`

const userToken = /(\{@user_uid:[0-9a-f-]{36}:)([^}]+)\}/g
const groupToken = /(\{@(?:all|online):(\d*):[0-9a-f,-]*:)([^}]+)\}/g

/** Converts the text of a draft or a message to markup for the field. */
export function parseRawValue(text: string): string {
  const isEmoji = /^\{emoji:[^}]*\}$/.test(text)
  const shown = revertHtmlTags(isEmoji ? revertEmoji(text) : text)
    .replaceAll(` ${zeroWidthSpace} `, ' ')
    .replaceAll(zeroWidthSpace, '')
  const markup = escapeText(shown)
    .replace(userToken, (_, before, name) => chip('class="mention"', before, name))
    .replace(groupToken, (_, before, count, label) => {
      const badge = `<span class="show-zero" data-count-item="${count}"></span>`
      return chip(`class="mention group" data-length="${count}"`, before, label + badge)
    })
  // Browsers show the last line only if it has content.
  return shown.endsWith('\n') ? `${markup}<br>` : markup
}

/** Replaces the selection by markup in a way that the browser can undo. */
const insertMarkup = (markup: string) => document.execCommand('insertHTML', false, markup)

export function insertTextAtCursor(text: string): void {
  const lines = text.replace(/\r\n?/g, '\n')
  const body = lines.replace(/\n+$/, '')
  if (body) insertMarkup(escapeText(body))
  for (let i = body.length; i < lines.length; i++) document.execCommand('insertLineBreak')
}

/**
 * Inserts a mention behind an editable blank, because browsers delete a line break together with an element
 * right behind it that cannot be edited.
 */
export function insertMention(token: string): void {
  insertMarkup(` <span contenteditable="false">${parseRawValue(token)} </span>${zeroWidthSpace}`)
  // WebKit drops the attribute from inserted markup. The mention could then be edited and sent as raw code.
  const inserted = getSelection()!.anchorNode?.previousSibling
  if (!(inserted instanceof HTMLElement)) return
  for (const piece of [inserted, inserted.firstElementChild]) piece?.setAttribute('contenteditable', 'false')
}

const isFirefox = !!globalThis.CSS?.supports?.('-moz-appearance', 'none')

/**
 * Ends the field with a `<br>` in Firefox, which otherwise writes in front of a final line break and joins
 * the two lines. This `<br>` does not count as text.
 */
export function closeLastLine(field: HTMLElement): void {
  const { lastChild } = field
  if (isFirefox && lastChild && lastChild.nodeName !== 'BR') field.append(document.createElement('br'))
}

/**
 * Deletes the mention before the caret together with the blanks that `insertMention` put around it. Gives
 * false if there is none.
 */
export function deleteMention(): boolean {
  const { anchorNode: node, anchorOffset: offset, isCollapsed } = getSelection()!
  const mention = node?.previousSibling
  const isBehind = isCollapsed && node instanceof Text && node.data.slice(0, offset) === zeroWidthSpace
  if (!isBehind || !(mention instanceof HTMLElement) || mention.isContentEditable) return false
  const before = mention.previousSibling
  const hasBlank = before instanceof Text && before.data.endsWith(' ')
  const range = document.createRange()
  if (hasBlank) range.setStart(before, before.length - 1)
  else range.setStartBefore(mention)
  range.setEnd(node, offset)
  getSelection()!.removeAllRanges()
  getSelection()!.addRange(range)
  return document.execCommand('delete')
}
