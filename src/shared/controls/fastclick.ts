import type { ObjectDirective } from 'vue'
import { clickGap } from '@/core/document-root'

export interface FastclickSettings {
  /** Lets the next press follow at once. */
  noClickGap?: boolean
}

/** `target` is the element that carries the directive. */
export interface FastclickEvent extends Event {
  srcEvent: MouseEvent
}

declare module '@vue/runtime-dom' {
  interface HTMLAttributes {
    onFastclick?(event: FastclickEvent): void
  }
}

/**
 * Emits `fastclick` for rows that close their own list. After a touch the page takes no input for a moment,
 * so that a second press does not hit what is below.
 */
export const vFastclick: ObjectDirective<HTMLElement, FastclickSettings | null | undefined> = {
  created(element, { value }, vnode) {
    if (!vnode.props?.onFastclick) console.warn('fastclick directive - @fastclick event missing')
    element.addEventListener('click', (srcEvent) => {
      srcEvent.stopImmediatePropagation()
      const isTouch = (srcEvent as PointerEvent).pointerType === 'touch'
      if (isTouch && !value?.noClickGap) clickGap()
      element.dispatchEvent(Object.assign(new Event('fastclick'), { srcEvent }))
    })
  },
}
