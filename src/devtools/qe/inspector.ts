/*
 * Turns pointer events into a frame around an element and a selector to copy. A press or a hover
 * finds the marked element, `#inspect` reads its data and shows the frame, and `writeToClipboard`
 * uses that data until `clear` drops it. Two isolators share the work: one covers the page around
 * a marked element, the other covers an unmarked element itself. `destroy` must be called at the
 * end, as the listeners sit on the body and the frames in the page.
 */
import { Isolator } from './isolator'
import type { QeData } from './qe-data'
import { getQeData, isMarked, markedElement, pressEvent } from './qe-data'

/** Elements that should have a mark. */
const qeExpectedTags = ['a', 'button', 'input', 'select', 'textarea']
const statusTime = 1000

/**
 * Covers the copy controls, so that using them neither clears the frame nor inspects the controls
 * themselves.
 */
const isOwn = (element: Element) => !!element.closest('[data-qe-inspect-skip]')

/**
 * Highlights the marked element at a long press or right click, with a button that copies its selector. With
 * `isHovering`, highlights the element under the pointer instead, and also shows unmarked ones.
 */
export class Inspector {
  #isolator = new Isolator()
  #unmarked = new Isolator('the element')
  #copyButton = document.createElement('button')
  #data: QeData | undefined
  #hovered: Element | undefined
  #copiesAlways = false
  #statusTimer: ReturnType<typeof setTimeout> | undefined
  /**
   * Its signal is given to each listener on the body, so one abort removes them all.
   */
  #listening = new AbortController()

  constructor(
    readonly isHovering: boolean,
    readonly isolates: boolean,
  ) {
    for (const { $el, $shadow, covers } of [this.#isolator, this.#unmarked])
      for (const part of [$el, $shadow]) {
        part.classList.add('qe-inspector')
        part.classList.toggle('covering', covers === 'the element')
      }
    // Browsers leave out the clipboard on pages without a secure context; the button and the
    // checkbox would have no use there.
    if (navigator.clipboard) this.#addCopyTag()
    const on = (type: string, handle: (event: Event) => void) =>
      document.body.addEventListener(type, handle, { passive: true, signal: this.#listening.signal })
    if (isHovering) on('mouseover', (event) => this.#hover(event))
    else for (const type of [pressEvent, 'contextmenu']) on(type, (event) => this.#press(event))
  }

  #addCopyTag() {
    const tag = document.createElement('div')
    tag.className = 'copy-qe-selector'
    tag.dataset.qeInspectSkip = ''
    this.#copyButton.type = 'button'
    this.#copyButton.textContent = '(copy)'
    this.#copyButton.dataset.qeLogSkip = ''
    this.#copyButton.addEventListener('click', () => void this.writeToClipboard())
    tag.append(this.#copyButton)
    // While hovering, the frame changes with the pointer, so copying always is offered just for
    // presses.
    if (!this.isHovering) {
      const always = Object.assign(document.createElement('input'), { type: 'checkbox' })
      always.dataset.qeLogSkip = ''
      always.ariaLabel = 'Copy always'
      always.addEventListener('change', () => {
        this.#copiesAlways = always.checked
        if (always.checked) void this.writeToClipboard()
      })
      tag.append(always)
    }
    this.#isolator.$shadow.append(tag)
  }

  #press({ type, target }: Event) {
    if (isOwn(target as Element)) return
    this.clear()
    // A mousedown merely takes the old frame away; the other events also inspect what was pressed.
    if (type !== 'mousedown') this.#inspect(markedElement(target as Element), type)
  }

  #hover({ target }: Event) {
    const element = target as Element
    if (isOwn(element)) return
    this.#pointOut(element)
    // The body stands for "nothing marked", so moving between unmarked elements does not clear and
    // inspect again each time. It is looked up once more below, because the body itself may have
    // no mark.
    const marked = markedElement(element) ?? document.body
    if (marked === this.#hovered) return
    this.#hovered = marked
    this.clear()
    this.#inspect(markedElement(marked), 'contextmenu')
  }

  /**
   * Without `isolates` no data is kept, so there is no frame and nothing to copy.
   */
  #inspect(target: Element | null, type: string) {
    if (!target || !this.isolates) return
    this.#data = getQeData({ type, target })
    this.#copyButton.dataset.qeType = this.#data.qeType
    this.#isolator.show(target)
    if (this.#copiesAlways) void this.writeToClipboard()
  }

  #pointOut(element: Element) {
    // Comes before the check, so that moving on to a marked element also removes the frame of the
    // unmarked one.
    this.#unmarked.hide()
    if (isMarked(element)) return
    const { $el, $shadow } = this.#unmarked
    const tag = element.tagName.toLowerCase()
    // A button with the classes "big" and "red" is labelled "button.big.red".
    $shadow.dataset.label = [tag, ...element.classList].join('.')
    for (const part of [$el, $shadow]) part.classList.toggle('warn', qeExpectedTags.includes(tag))
    this.#unmarked.show(element)
  }

  clear(): void {
    clearTimeout(this.#statusTimer)
    delete this.#isolator.$el.dataset.copyStatus
    this.#isolator.hide()
    // From here on, `writeToClipboard` finds nothing to copy until the next element is inspected.
    this.#data = undefined
  }

  async writeToClipboard(): Promise<void> {
    // Held in a constant, because `clear` may reset the field while the clipboard is being
    // written.
    const data = this.#data
    if (!data?.qeSelectorSegments.length) return
    const selector = data.qeSelectorSegments.join(' ')
    try {
      await navigator.clipboard.writeText(selector)
      this.#tell('copy success')
      if (!this.isHovering) return
      const { activity } = data.logPayload
      console.groupCollapsed(`qe ${data.qeType && `${data.qeType}:`}${activity}`)
      console.table({ activity, selector })
      console.groupEnd()
    } catch (error) {
      // "NotAllowedError: Denied" gives " Denied", which is shown trimmed. Other errors have no
      // second part, so the status points to the console, where they are logged.
      const [, refusal] = String(error).split('NotAllowedError:')
      this.#tell(`copy fail - ${refusal?.trim() ?? 'see console'}`)
      if (refusal === undefined) console.error(error)
    }
  }

  #tell(status: string) {
    const { dataset } = this.#isolator.$el
    // The timer of an earlier status would otherwise remove this one too soon.
    clearTimeout(this.#statusTimer)
    dataset.copyStatus = status
    this.#statusTimer = setTimeout(() => delete dataset.copyStatus, statusTime)
  }

  destroy(): void {
    this.#listening.abort()
    this.clear()
    this.#isolator.destroy()
    this.#unmarked.destroy()
  }
}
