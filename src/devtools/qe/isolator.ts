import './isolator.css'

/** How often the position of the element is measured (ms). */
const syncUpdateDelay = 50

/** Covers the page except for one element, or only that element, and follows it when it moves. */
export class Isolator {
  readonly $el = document.createElement('div')
  /** The outline of the element. It may contain controls. */
  readonly $shadow = document.createElement('div')
  #target: Element | undefined
  #measured = ''
  #timer: ReturnType<typeof setInterval> | undefined

  constructor(readonly covers: 'everything else' | 'the element' = 'everything else') {
    this.$el.dataset.isolatorEl = ''
    this.$shadow.dataset.isolatorShadow = ''
    this.hide()
    document.body.append(this.$el, this.$shadow)
  }

  show(target: Element): void {
    this.hide()
    this.#target = target
    this.$el.hidden = this.$shadow.hidden = false
    this.syncLayout()
    this.#timer = setInterval(() => this.syncLayout(), syncUpdateDelay)
  }

  hide(): void {
    clearInterval(this.#timer)
    this.#measured = ''
    this.$el.hidden = this.$shadow.hidden = true
  }

  destroy(): void {
    this.hide()
    this.$el.remove()
    this.$shadow.remove()
  }

  syncLayout(): void {
    const { top, left, right, bottom, width, height } = this.#target!.getBoundingClientRect()
    const measured = [top, left, width, height].join()
    if (measured === this.#measured) return
    this.#measured = measured
    Object.assign(this.$shadow.style, {
      top: `${top}px`,
      left: `${left}px`,
      width: `${width}px`,
      height: `${height}px`,
    })
    const corners = [
      [left, top],
      [right, top],
      [right, bottom],
      [left, bottom],
      [left, top],
    ].map(([x, y]) => `${x}px ${y}px`)
    // The opposite direction makes the inner ring a hole.
    const page = ['0 0', '0 100vh', '100vw 100vh', '100vw 0', '0 0']
    const ring = this.covers === 'the element' ? corners : [...page, ...corners]
    this.$el.style.clipPath = `polygon(${ring.join()})`
  }
}
