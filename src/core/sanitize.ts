import type { Config } from 'dompurify'
import DOMPurify from 'dompurify'
import type { App } from 'vue'

/** The options of the sanitiser, for example `ADD_ATTR: ['target']`, and: */
export interface SanitizeOptions extends Config {
  /** No for markup that holds what people wrote: nothing in it may press the client's own buttons. */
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

const sanitizer = DOMPurify(window)

sanitizer.addHook('uponSanitizeAttribute', (element, attribute, config) => {
  const isLocalImage =
    element.nodeName === 'IMG' && attribute.attrName === 'src' && attribute.attrValue.startsWith('blob:')
  if (isLocalImage && (config as SanitizeOptions).allowLocalImages) attribute.forceKeepAttr = true
})

/** Web pages, mail and phone numbers, and addresses within the client. */
const allowedLinks = /^(?:(?:https?|mailto|tel|sms):|[^a-z]|[a-z+.-]+(?:[^a-z+.\-:]|$))/i

/** Removes from markup what is unsafe. */
export const sanitizeHTML = (markup: string, options: SanitizeOptions = {}): string =>
  sanitizer.sanitize(markup, {
    ALLOWED_URI_REGEXP: allowedLinks,
    ...options,
    FORBID_ATTR: [
      ...(options.FORBID_ATTR ?? []),
      ...(options.allowActions === false ? actionAttributes : []),
    ],
  })

/** Installs the sanitiser as `$shtml`. */
export const $sanitizeHTMLPlugin = {
  install(app: App) {
    app.config.globalProperties.$shtml = sanitizeHTML
  },
}
