import { appOrigin, productDomain } from '@/core/deployment'
import { loadPart } from '@/core/lazy'
import type { Root } from '@/core/root'
import type { Inspector } from './inspector'
import { getQeData, markedElement, pressEvent } from './qe-data'
import { QETabCount } from './tab-count'

/**
 * How long to wait before a press is reported (ms), because a long press or right click starts with the same
 * event.
 */
const pressDelay = 10

const isProductHost = ({ hostname }: Location) =>
  hostname === productDomain || hostname.endsWith(`.${productDomain}`)

/** Reports to the server which marked elements users press, as long as the page lives. */
export class QELogger {
  readonly getQeData = getQeData
  #press: ReturnType<typeof setTimeout> | undefined
  #inspector: Inspector | undefined
  #switched = 0

  constructor(readonly app: Root) {
    QETabCount(app)
    if (!isProductHost(location)) return
    document.body.addEventListener(pressEvent, (event) => this.#noticePress(event), { passive: true })
    document.body.addEventListener('contextmenu', () => clearTimeout(this.#press))
  }

  #noticePress({ type, target }: Event) {
    if ((target as Element).hasAttribute('data-qe-log-skip') || this.#inspector?.isHovering) return
    // Ignores presses before signing in: the report would wait and be sent for the next user.
    if (!this.app.userObj.token) return
    this.#press = setTimeout(() => {
      const marked = markedElement(target as Element)
      if (marked && this.app.userObj.token)
        void this.app.qeLog(getQeData({ type, target: marked }).logPayload)
    }, pressDelay)
  }

  /** Highlights the marks of pressed elements, or in "dev" mode those under the pointer. */
  async inspectorEnable(isOn: boolean, mode?: 'dev'): Promise<void> {
    const switched = ++this.#switched
    this.#inspector?.destroy()
    this.#inspector = undefined
    if (!isOn) return
    const { Inspector } = await loadPart(() => import('./inspector'))
    if (switched !== this.#switched) return
    // On the production site, marked elements are never covered; "dev" mode still shows unmarked ones.
    this.#inspector = new Inspector(mode === 'dev', location.origin !== appOrigin)
  }
}

export const qeLogSetup = (root: Root): QELogger => new QELogger(root)
