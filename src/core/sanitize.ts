import type { Config, DOMPurify } from 'dompurify'
import type { App } from 'vue'
import { shallowRef } from 'vue'
import { loadPatiently } from './lazy'

/** The options of DOMPurify, for example `ADD_ATTR: ['target']`, and those of the client. */
export interface SanitizeOptions extends Config {
  /** False for markup with texts of users, which must not act as buttons of the client. */
  allowActions?: boolean
  /** Allows checkboxes, for dialogs that contain one. */
  allowCheckboxes?: boolean
  /** For texts of users: allows words and links, but nothing that could look like a part of the client. */
  onlyText?: boolean
  /** Keeps pictures with `blob:` addresses, which the page itself holds. */
  allowLocalImages?: boolean
}

/** The attributes that the client's click handlers react to. */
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

/** Elements that could imitate a form of the client and ask the user for a password. */
const controls = 'button datalist dialog fieldset form optgroup option output select style textarea'.split(
  ' ',
)

/** What a message may contain: the markup of formatted text and of the server's fragments. */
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

/** Matches a word that looks like the address of a page or of a person. */
const address =
  /:\/\/|www\.|(?<![\w-])[\w-]+\.[\w-]+\.[a-z]{2,}|\w\.(?:(?:com|org|net|edu|gov|info|health|app|au|nz|uk|eu)\b|[a-z]{2,}\/)/i

/** Replaces an address in a link's text by the true one, so that a link cannot hide where it leads. */
function showTrueAddress(link: HTMLAnchorElement) {
  const place = link.host || link.pathname
  const isTrue = (word: string) => {
    const shown = word.replace(/^(?:https?:)?\/\//i, '')
    return shown.startsWith(place) && /^(?:$|[/?#…])/.test(shown.slice(place.length))
  }
  // Removes invisible characters, which could hide an address.
  const text = link.textContent.replace(/\p{Cf}/gu, '')
  const told = text.replace(/\S+/g, (word) => (address.test(word) && !isTrue(word) ? link.href : word))
  if (told !== text) link.textContent = told
}

/** Opens external links in a new tab, so that they cannot replace the client by a false sign-in page. */
function openBeside(link: HTMLAnchorElement) {
  if (link.host === window.location.host) return
  link.target = '_blank'
  link.rel = 'noopener nofollow'
}

/** Loaded later, because the library is large and the first screen does not need it. */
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
    // Turns every input into a checkbox, because other types could take what the user types.
    if (element.nodeName === 'INPUT') element.setAttribute('type', 'checkbox')
    if ((config as SanitizeOptions).onlyText && element.nodeName === 'A' && element.hasAttribute('href')) {
      const link = element as HTMLAnchorElement
      showTrueAddress(link)
      openBeside(link)
    }
  })
  sanitizer.value = loaded
}

/** Loads the sanitiser when the page is idle or the first markup comes. Gives whether it is loaded. */
export const loadSanitizer = async (): Promise<boolean> => {
  await (loading ??= load().catch((failure) => {
    loading = undefined
    console.warn('The sanitiser could not be loaded', failure)
  }))
  return !!sanitizer.value
}

const bareTags = /<\/?(?:b|br|div|em|i|p|small|span|strong)>/g

/** Harmless tags. Most of the client's own markup has no others and needs no sanitiser. */
const plainTags = /<\/?(?:b|br|div|em|i|p|small|span|strong)>|<span data-count-item="\w*">/g

/** Gives the text of markup without its tags, as markup. */
const wordsOf = (markup: string) => markup.replace(/<[^>]*>/g, '').replaceAll('<', '&lt;')

/** Web pages, mail and phone numbers, and addresses within the client. */
const allowedLinks = /^(?:(?:https?|mailto|tel|sms):|[^a-z]|[a-z+.-]+(?:[^a-z+.\-:]|$))/i

const isPlain = (markup: string | null | undefined, { onlyText }: SanitizeOptions = {}) =>
  !markup?.replace(onlyText ? bareTags : plainTags, '').includes('<')

/** Whether the markup can be shown completely now. For controls, wait for `loadSanitizer` first. */
export const isReadyFor = (markup: string): boolean => !!sanitizer.value || isPlain(markup)

/** Removes unsafe parts of markup; until the sanitiser is loaded, all tags. */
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

/** Sanitises a text of the server, which may quote users. Removes all classes, too. */
export const serverWords = (markup: string): string =>
  sanitizeHTML(markup, { onlyText: true, FORBID_ATTR: ['class', 'data-qe-new'] })

/** Installs the sanitiser as `$shtml`. */
export const $sanitizeHTMLPlugin = {
  install(app: App) {
    app.config.globalProperties.$shtml = sanitizeHTML
  },
}
