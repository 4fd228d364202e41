import { perRoot } from '@/core/per-root'
import type { MessageBody } from '@/core/records/messages'
import type { Root } from '@/core/root'
import { revertHtmlTags, tag } from '@/core/text'
import { canFindLinks, escapeText, replaceLinks } from './links'
import { markdown } from './markdown'
import { hasTable } from './tables'

export interface MarkupPiece {
  /** Has only tags from this file and its helpers, unless `isForeign` is true. */
  markup: string
  /** The markup has tags that the server wrote. */
  isForeign: boolean
  /** The tokens of a table. Each replaces its `hole` in the markup. */
  tokens?: string[][]
}

/** A piece of a message. A token is given as its parts, the kind first. */
export type TextPiece = string[] | MarkupPiece

/** Matches known tokens only, because users also write words in braces. */
const token = new RegExp(
  `\\{(${[
    '(?:@?user_uid|team_uid|org_uid|patient_uid|case_key):[\\w-]+(?::[^}]*)?',
    '@(?:all|here|online):\\d*(?::[^}]*)?',
    'icon:icon-[^}]+',
    '(?:emoji|subtext):[^}]+',
  ].join('|')})\\}`,
  'i',
)

/** Private characters that stand for the tokens of a text, in their order. */
const firstHole = 0xf0000
export const holes = /([\u{f0000}-\u{ffffd}])/u
export const holeIndex = (hole: string): number => hole.codePointAt(0)! - firstHole

/**
 * The "<" and ">" of users are stored escaped, so whole tags come from the server, and so do entities beside
 * them.
 */
const foreignTag = new RegExp(tag, 'i')
const tags = new RegExp(tag, 'gi')

/** Removes whole tags only: "eGFR <60, K >5.5" stays. */
export const withoutTags = (text: string): string => text.replace(tags, '')

/** Includes invisible letters, because a user could imitate a new line with them. */
const lineBreaks = new RegExp(`(?:${tag}|\`{3}|[\\s\\u115f\\u1160\\u2800\\u3164\\uffa0])+`, 'gi')

/**
 * Gives the lines of a log. Without a type, a user may have written them: then each is reduced to one line
 * and begins with its sender, like those of the server.
 */
export const logLines = ({ type, logs }: MessageBody, sender: string | null = null): string[] =>
  (logs ?? []).map((log) => {
    if (type || !sender) return log
    const line = log.replace(lineBreaks, ' ').trim()
    const name = `{user_uid:${sender}}`
    return line.startsWith(name) ? line : `${name}: ${line}`
  })

const priorityLabel = /\{(referral|handover):(normal|high|urgent)\}/gi
const anyMarkup = new RegExp(`${priorityLabel.source}|<a\\s[^>]*>[^]*?</a>|${tag}|&#?\\w+;`, 'gi')

const labels: Record<string, string> = {
  referral: '<i class="icon-refer"></i> Referral',
  handover: '<i class="icon-handover"></i> Handover',
}

/** Stands for finished markup while the text around it is formatted. Removed from texts before that. */
const placeholder = '\uFDD0'

/** Gives markup that shows the text unchanged, with links for its web and e-mail addresses. */
export function linkedMarkup(text: string, root: Root): string {
  const plain = text.replaceAll(placeholder, '')
  if (!canFindLinks(plain)) return escapeText(plain)
  const links: string[] = []
  const marked = replaceLinks(plain, root, (link) => {
    links.push(link)
    return placeholder
  })
  return escapeText(marked).replaceAll(placeholder, () => links.shift()!)
}

function readMarkup(text: string, root: Root, hasLinks: boolean): MarkupPiece {
  const isForeign = foreignTag.test(text)
  const finished: string[] = []
  const finish = (markup: string) => {
    finished.push(markup)
    return placeholder
  }
  const plain = (part: string) => {
    const shown = (isForeign ? part : revertHtmlTags(part)).replaceAll(placeholder, '')
    return escapeText(hasLinks ? replaceLinks(shown, root, finish) : shown)
  }

  let escaped = ''
  let position = 0
  const finishedParts = text.matchAll(isForeign ? anyMarkup : priorityLabel)
  for (const { 0: found, 1: label, 2: priority, index } of finishedParts) {
    escaped += plain(text.slice(position, index))
    escaped += finish(
      label
        ? `<span class="type-label ${label.toLowerCase()} ${priority}">${labels[label.toLowerCase()]}</span>`
        : found,
    )
    position = index + found.length
  }
  escaped += plain(text.slice(position))
  return { markup: markdown(escaped).replaceAll(placeholder, () => finished.shift()!), isForeign }
}

/** Formats the text of a table as a whole, because its tokens would split it. */
function readAround(parts: string[], root: Root, hasLinks: boolean): MarkupPiece {
  const tokens = parts.filter((_, index) => index % 2).map((part) => part.split(':'))
  const text = parts.map((part, index) =>
    index % 2 ? String.fromCodePoint(firstHole + (index - 1) / 2) : part,
  )
  return { ...readMarkup(text.join(''), root, hasLinks), tokens }
}

/** Enough for the conversations between which a user switches. */
const cacheSize = 5000
const cacheOf = perRoot((root) => {
  const cache = new Map<string, TextPiece[]>()
  root.when(root, 'logout-complete', () => cache.clear())
  return cache
})

/** Splits a message into pieces. Its text does not change, except for the marks that format it. */
export function readText(text: string, root: Root, dontLink = false): TextPiece[] {
  const cache = cacheOf(root)
  const hasLinks = !dontLink && canFindLinks(text)
  const key = `${hasLinks} ${text}`
  const known = cache.get(key)
  if (known) return known

  const parts = text.split(token)
  const isOneTable = parts.length > 1 && hasTable(text) && !foreignTag.test(text)
  const pieces = isOneTable
    ? [readAround(parts, root, hasLinks)]
    : parts.flatMap((piece, index): TextPiece[] =>
        index % 2 ? [piece.split(':')] : piece ? [readMarkup(piece, root, hasLinks)] : [],
      )
  if (cache.size === cacheSize) cache.delete(cache.keys().next().value!)
  cache.set(key, pieces)
  return pieces
}

/** Gives the markup of a piece, sanitised if the server wrote tags in it. */
export const safeMarkup = ({ markup, isForeign }: MarkupPiece, root: Root): string =>
  isForeign ? root.$shtml(markup, { onlyText: true }) : markup
