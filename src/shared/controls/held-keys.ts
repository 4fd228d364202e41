/**
 * A key that is held was pressed once, and for what had the focus then: it presses no button again and again, answers no
 * question that comes meanwhile, sends no form and closes nothing else. Only text takes more of it.
 */
export function tameHeldKeys(): void {
  let pressed: EventTarget | null = null

  function judge(event: KeyboardEvent) {
    const { key, target } = event
    if (!['Enter', ' ', 'Escape'].includes(key)) return
    if (!event.repeat) return void (pressed = target)
    const takesMore =
      key === ' ' || (key === 'Enter' && (target as Element).matches('textarea, [contenteditable]'))
    if (takesMore && target === pressed) return
    event.preventDefault()
    event.stopImmediatePropagation()
  }
  window.addEventListener('keydown', judge, { capture: true })
}
