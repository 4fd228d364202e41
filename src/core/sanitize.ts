import type { Config, DOMPurify } from 'dompurify'
import type { App } from 'vue'
import { shallowRef } from 'vue'

/** The options of the sanitiser, for example `ADD_ATTR: ['target']`, and: */
export interface SanitizeOptions extends Config {
  /** False for markup that holds what users wrote: nothing in it may act as one of the client's own buttons. */
  allowActions?: boolean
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

/** The library is heavy and the first screen does without it. */
const sanitizer = shallowRef<DOMPurify>()
let loading: Promise<void> | undefined

async function load() {
  const { default: createSanitizer } = await import('dompurify')
  const loaded = createSanitizer(window)
  loaded.addHook('uponSanitizeAttribute', (element, attribute, config) => {
    const isLocalImage =
      element.nodeName === 'IMG' && attribute.attrName === 'src' && attribute.attrValue.startsWith('blob:')
    if (isLocalImage && (config as SanitizeOptions).allowLocalImages) attribute.forceKeepAttr = true
  })
  sanitizer.value = loaded
}

/** Called once the page has nothing more urgent to do, or when the first markup comes. */
export const loadSanitizer = (): Promise<void> =>
  (loading ??= load().catch((failure) => {
    loading = undefined
    console.warn('The sanitiser could not be loaded', failure)
  }))

/** Tags that can do nothing: most markup of the client's own has no others. */
const plainTags = /<\/?(?:b|br|div|em|i|p|small|span|strong)>|<span (?:data-count-item|style)="[\w .:]*">/g

/** The bare words of markup, as markup. */
const wordsOf = (markup: string) => markup.replace(/<[^>]*>/g, '').replaceAll('<', '&lt;')

/** Web pages, mail and phone numbers, and addresses within the client. */
const allowedLinks = /^(?:(?:https?|mailto|tel|sms):|[^a-z]|[a-z+.-]+(?:[^a-z+.\-:]|$))/i

/** Removes from markup what is unsafe; until the sanitiser is there, all tags. */
export function sanitizeHTML(markup: string, options: SanitizeOptions = {}): string {
  if (!markup?.replace(plainTags, '').includes('<')) return markup ?? ''
  if (!sanitizer.value) {
    void loadSanitizer()
    return wordsOf(markup)
  }
  return sanitizer.value.sanitize(markup, {
    ALLOWED_URI_REGEXP: allowedLinks,
    ...options,
    FORBID_ATTR: [
      ...(options.FORBID_ATTR ?? []),
      ...(options.allowActions === false ? actionAttributes : []),
    ],
  })
}

/** Installs the sanitiser as `$shtml`. */
export const $sanitizeHTMLPlugin = {
  install(app: App) {
    app.config.globalProperties.$shtml = sanitizeHTML
  },
}
