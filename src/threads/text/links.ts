import type { LinkifyIt } from 'linkify-it'
import { shallowRef } from 'vue'
import { loadPatiently } from '@/core/lazy'
import type { Root } from '@/core/root'
import { processHtmlTags } from '@/core/text'

/** Gives markup that shows exactly this text. */
export const escapeText = (text: string): string => processHtmlTags(text.replaceAll('&', '&amp;'))
const escapeAttribute = (text: string) => escapeText(text).replaceAll('"', '&quot;')

/**
 * Top-level domains of addresses without "http://". Leaves out words that may follow a full stop, like "Ca".
 */
const tlds = 'com org net edu gov int info health au nz uk eu'.split(' ')

/** Loaded on demand, because the library is large and most conversations do without it. */
const detector = shallowRef<LinkifyIt>()
let loading: Promise<void> | undefined

async function load() {
  const { LinkifyIt } = await loadPatiently(() => import('linkify-it'))
  const loaded = new LinkifyIt({ fuzzyLink: true, tlds }).add('ftp:').add('//')
  // The first run is slow, so it takes place here.
  loaded.match('www.example.com')
  detector.value = loaded
}

export const loadLinkDetector = (): Promise<void> =>
  (loading ??= load().catch((failure) => {
    loading = undefined
    console.warn('Links are shown as text', failure)
  }))

/** Whether a text may have links. An "@" right after a brace begins a mention. */
const mayHoldLink = (text: string) => /:\/\/|(?<!\{)@|\.[a-z]/i.test(text)

/**
 * Whether links can be found yet. If not, this loads the detector, and reactive callers run again after that.
 */
export function canFindLinks(text: string): boolean {
  if (!mayHoldLink(text) || detector.value) return true
  void loadLinkDetector()
  return false
}

/** Shortens a link, but never its host, which tells where the link leads. */
function shorten(text: string): string {
  const [address] = /^(?:[a-z]+:)?(?:\/\/)?[^/?#\\]*/i.exec(text)!
  const begin = Math.max(address.length, 30)
  return text.length > begin + 30 ? `${text.slice(0, begin)}…${text.slice(-30)}` : text
}

function attributesOf(link: string, url: string, root: Root): string {
  const outside = 'rel="nofollow" target="_blank"'
  if (url.startsWith('mailto:')) return `data-qe-new="link(email):" ${outside}`
  const { type } = root.zoziParseURI(link)
  if (type.startsWith('preview')) return `data-qe-new="action:${type}(link)"`
  return `data-qe-new="link(${type}):" ${type === 'external' ? outside : ''}`
}

/** Replaces each web and e-mail address of a text by what `link` gives for its anchor. */
export function replaceLinks(text: string, root: Root, link: (anchor: string) => string): string {
  if (!mayHoldLink(text)) return text
  let result = ''
  let position = 0
  for (const { index, raw, url } of detector.value?.match(text) ?? []) {
    // Marks at the end of an address are formatting.
    const marks = /[*~]*$/.exec(raw)![0].length
    const shown = raw.slice(0, raw.length - marks)
    const href = escapeAttribute(url.slice(0, url.length - marks))
    result += text.slice(position, index)
    result += link(`<a href="${href}" ${attributesOf(shown, url, root)}>${escapeText(shorten(shown))}</a>`)
    position = index + shown.length
  }
  return result + text.slice(position)
}
