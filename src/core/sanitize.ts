import type { Config, DOMPurify } from 'dompurify'
import type { App } from 'vue'
import { shallowRef } from 'vue'
import { loadPatiently } from './lazy'

/** The options of the sanitiser, for example `ADD_ATTR: ['target']`, and: */
export interface SanitizeOptions extends Config {
  /** False for markup that holds what users wrote: nothing in it may act as one of the client's own buttons. */
  allowActions?: boolean
  /** For questions that have a checkbox in them. */
  allowCheckboxes?: boolean
  /** For what people write to each other: words and links, nothing that could look like a part of the client. */
  onlyText?: boolean
  /** Keeps pictures that the page itself holds, `blob:` addresses. */
  allowLocalImages?: boolean
}

/** What the client's own click handlers look for. */
const actionAttributes = [
  'data-action',
  'data-source',
  'data-start-call',
  'data-join-call',
  'data-rejoin-call',
  'data-show-call',
  'data-tt-option',
  'data-tt-msg-id',
  'data-thread-tool-edit',
]

/** Whoever reads a refusal must not take a part of it for one of the client, and enter a password there. */
const controls = 'button datalist dialog fieldset form optgroup option output select style textarea'.split(
  ' ',
)

/** What a message may hold, whoever sent it. The marks are those of the server's fragments and of formatted text. */
const textOnly: Config = {
  ALLOWED_TAGS:
    'a b br code del div em h1 h2 h3 h4 h5 h6 hr i ins li mark ol p pre s small span strong sub sup u ul'.split(
      ' ',
    ),
  ALLOWED_ATTR: ['href', 'class', 'data-qe-new'],
  ALLOW_DATA_ATTR: false,
  ALLOW_ARIA_ATTR: false,
}
const textMark =
  /^(?:icon-[\w-]+|type-label|referral|handover|normal|high|urgent|strike|hn|block|code-highlight)$/i

/** Stands in a word that reads like the address of a page or of a person. */
const address =
  /:\/\/|www\.|(?<![\w-])[\w-]+\.[\w-]+\.[a-z]{2,}|\w\.(?:(?:com|org|net|edu|gov|info|health|app|au|nz|uk|eu)\b|[a-z]{2,}\/)/i

/** Whoever reads an address in a link must not be led to another one. */
function showTrueAddress(link: HTMLAnchorElement) {
  const place = link.host || link.pathname
  const isTrue = (word: string) => {
    const shown = word.replace(/^(?:https?:)?\/\//i, '')
    return shown.startsWith(place) && /^(?:$|[/?#…])/.test(shown.slice(place.length))
  }
  // Marks that nobody sees could stand in an address.
  const text = link.textContent.replace(/\p{Cf}/gu, '')
  const told = text.replace(/\S+/g, (word) => (address.test(word) && !isTrue(word) ? link.href : word))
  if (told !== text) link.textContent = told
}

/** The page that a link leads to can't put another one in the place of the client, like a false sign-in page. */
function openBeside(link: HTMLAnchorElement) {
  if (link.host === window.location.host) return
  link.target = '_blank'
  link.rel = 'noopener nofollow'
}

/** The library is heavy and the first screen does without it. */
const sanitizer = shallowRef<DOMPurify>()
let loading: Promise<void> | undefined

async function load() {
  const { default: createSanitizer } = await loadPatiently(() => import('dompurify'))
  const loaded = createSanitizer(window)
  loaded.addHook('uponSanitizeAttribute', (element, attribute, config) => {
    const isLocalImage =
      element.nodeName === 'IMG' && attribute.attrName === 'src' && attribute.attrValue.startsWith('blob:')
    const { allowLocalImages, onlyText } = config as SanitizeOptions
    if (isLocalImage && allowLocalImages) attribute.forceKeepAttr = true
    if (onlyText && attribute.attrName === 'class') {
      attribute.attrValue = attribute.attrValue
        .split(/\s+/)
        .filter((name) => textMark.test(name))
        .join(' ')
      attribute.keepAttr = !!attribute.attrValue
    }
  })
  loaded.addHook('afterSanitizeAttributes', (element, _, config) => {
    // Any other would take what somebody types.
    if (element.nodeName === 'INPUT') element.setAttribute('type', 'checkbox')
    if ((config as SanitizeOptions).onlyText && element.nodeName === 'A' && element.hasAttribute('href')) {
      const link = element as HTMLAnchorElement
      showTrueAddress(link)
      openBeside(link)
    }
  })
  sanitizer.value = loaded
}

/** Called once the page has nothing more urgent to do, or when the first markup comes. Whether it is there now. */
export const loadSanitizer = async (): Promise<boolean> => {
  await (loading ??= load().catch((failure) => {
    loading = undefined
    console.warn('The sanitiser could not be loaded', failure)
  }))
  return !!sanitizer.value
}

const bareTags = /<\/?(?:b|br|div|em|i|p|small|span|strong)>/g

/** Tags that can do nothing: most markup of the client's own has no others. */
const plainTags = /<\/?(?:b|br|div|em|i|p|small|span|strong)>|<span data-count-item="\w*">/g

/** The bare words of markup, as markup. */
const wordsOf = (markup: string) => markup.replace(/<[^>]*>/g, '').replaceAll('<', '&lt;')

/** Web pages, mail and phone numbers, and addresses within the client. */
const allowedLinks = /^(?:(?:https?|mailto|tel|sms):|[^a-z]|[a-z+.-]+(?:[^a-z+.\-:]|$))/i

const isPlain = (markup: string | null | undefined, { onlyText }: SanitizeOptions = {}) =>
  !markup?.replace(onlyText ? bareTags : plainTags, '').includes('<')

/** Whether nothing of this markup would be lost now. Where a control is in it, wait for `loadSanitizer` first. */
export const isReadyFor = (markup: string): boolean => !!sanitizer.value || isPlain(markup)

/** Removes from markup what is unsafe; until the sanitiser is there, all tags. */
export function sanitizeHTML(markup: string, options: SanitizeOptions = {}): string {
  if (isPlain(markup, options)) return markup ?? ''
  if (!sanitizer.value) {
    void loadSanitizer()
    return wordsOf(markup)
  }
  return sanitizer.value.sanitize(markup, {
    ALLOWED_URI_REGEXP: allowedLinks,
    ...(options.onlyText && textOnly),
    ...options,
    FORBID_TAGS: options.allowCheckboxes ? controls : [...controls, 'input'],
    FORBID_ATTR: [
      'style',
      ...(options.FORBID_ATTR ?? []),
      ...(options.allowActions === false ? actionAttributes : []),
    ],
  })
}

/** The server's own words, which may quote anybody: nothing in them looks or acts like a part of the client. */
export const serverWords = (markup: string): string =>
  sanitizeHTML(markup, { onlyText: true, FORBID_ATTR: ['class', 'data-qe-new'] })

/** Installs the sanitiser as `$shtml`. */
export const $sanitizeHTMLPlugin = {
  install(app: App) {
    app.config.globalProperties.$shtml = sanitizeHTML
  },
}
