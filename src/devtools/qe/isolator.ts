import './isolator.css'

/** How often the followed element is measured, in milliseconds. */
const syncUpdateDelay = 50

/** Lays a veil over the page except one element, or over that element alone, and follows it while it moves. */
export class Isolator {
  readonly $el = document.createElement('div')
  /** The outline. It may hold controls. */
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
    // Round the other way, the inner ring cuts a hole.
    const page = ['0 0', '0 100vh', '100vw 100vh', '100vw 0', '0 0']
    const ring = this.covers === 'the element' ? corners : [...page, ...corners]
    this.$el.style.clipPath = `polygon(${ring.join()})`
  }
}
