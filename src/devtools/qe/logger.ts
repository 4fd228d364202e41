import { appOrigin, productDomain } from '@/core/deployment'
import { loadPart } from '@/core/lazy'
import type { Root } from '@/core/root'
import type { Inspector } from './inspector'
import { getQeData, markedElement, pressEvent } from './qe-data'
import { QETabCount } from './tab-count'

/** A long press or a right click begins like a press. */
const pressDelay = 10

const isProductHost = ({ hostname }: Location) =>
  hostname === productDomain || hostname.endsWith(`.${productDomain}`)

/** Tells the server which marked elements people press. Lives as long as the page. */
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
    // What is pressed before somebody signs in is nobody's, and would wait for whoever comes next.
    if (!this.app.userObj.token) return
    this.#press = setTimeout(() => {
      const marked = markedElement(target as Element)
      if (marked && this.app.userObj.token)
        void this.app.qeLog(getQeData({ type, target: marked }).logPayload)
    }, pressDelay)
  }

  /** Shows the marks of the elements that are pressed, or in "dev" mode of those under the pointer. */
  async inspectorEnable(isOn: boolean, mode?: 'dev'): Promise<void> {
    const switched = ++this.#switched
    this.#inspector?.destroy()
    this.#inspector = undefined
    if (!isOn) return
    const { Inspector } = await loadPart(() => import('./inspector'))
    if (switched !== this.#switched) return
    // Where people work, nothing is ever laid over their page but what "dev" mode marks.
    this.#inspector = new Inspector(mode === 'dev', location.origin !== appOrigin)
  }
}

export const qeLogSetup = (root: Root): QELogger => new QELogger(root)
