import type { App, ObjectDirective } from 'vue'
import { loadPatiently } from '@/core/lazy'

export interface TooltipOptions {
  /** Without it there is no tooltip. */
  content?: string | null
  placement?: string
  theme?: string
  /** Shows the tooltip at once. */
  _autoShow?: boolean
  /** Switches the tooltip off; a number, only for so many milliseconds. */
  _disabled?: boolean | number
  /** Any other option of the tooltip library. */
  [option: string]: unknown
}

type Value = TooltipOptions | null | undefined

interface Tooltip {
  options: Record<string, unknown>
  /** The tooltip library handles the element. */
  isAwake: boolean
  pause?: ReturnType<typeof setTimeout>
}

const tooltips = new WeakMap<HTMLElement, Tooltip>()
const sides = ['top', 'right', 'bottom', 'left']

/** The library is large and most tooltips are never shown, so it is loaded with the first one that is. */
const loadPopper = () => loadPatiently(() => import('./tooltip-popper')).catch(() => undefined)

async function draw(element: HTMLElement, isShown?: boolean) {
  const popper = await loadPopper()
  const tooltip = tooltips.get(element)
  if (!popper || !tooltip) return
  tooltip.isAwake = true
  const shown = isShown === undefined ? {} : { shown: isShown }
  popper.vTooltip.updated(element, { value: { ...tooltip.options, ...shown }, modifiers: {} })
}

/** Whether an event comes from a touch, after which nothing would hide the tooltip. */
const isByFinger = ({ type, target, pointerType }: Event & { pointerType?: string }) =>
  type === 'focusin' ? !(target as Element).matches(':focus-visible') : pointerType === 'touch'

async function wake(event: Event) {
  const element = event.currentTarget as HTMLElement
  if (tooltips.get(element)?.isAwake !== false || isByFinger(event)) return
  await loadPopper()
  // Shows the tooltip only if the pointer or the focus is still there, because nothing would hide it later.
  void draw(element, element.matches(':hover, :focus-within') || undefined)
}

/** Hides the tooltip when the focus leaves a child of the element, which the library does not notice. */
function leave({ currentTarget }: Event) {
  const element = currentTarget as HTMLElement
  if (tooltips.get(element)?.isAwake && !element.matches(':hover')) void draw(element, false)
}

function update(element: HTMLElement, value: Value, side = '') {
  const { content, theme, _autoShow, _disabled, ...options } = value ?? {}
  if (value && !content && element.title)
    console.warn('The title of an element is no tooltip; give the text as content', element)
  const tooltip = tooltips.get(element) ?? { options: {}, isAwake: false }
  tooltips.set(element, tooltip)
  tooltip.options = {
    content,
    theme: theme === 'zozi-pink' ? theme : 'zozi-blue',
    placement: sides.includes(side) ? side : undefined,
    disabled: !!_disabled,
    ...options,
  }
  clearTimeout(tooltip.pause)
  if (typeof _disabled === 'number')
    tooltip.pause = setTimeout(() => update(element, { ...value, _disabled: false }, side), _disabled)
  const isShown = !!_autoShow && !_disabled
  if (tooltip.isAwake || isShown) void draw(element, isShown || undefined)
}

const directive: ObjectDirective<HTMLElement, Value> = {
  mounted(element, { value, arg }) {
    update(element, value, arg)
    element.addEventListener('pointerenter', wake)
    element.addEventListener('focusin', wake)
    element.addEventListener('focusout', leave)
  },
  updated: (element, { value, arg }) => update(element, value, arg),
  async beforeUnmount(element) {
    const tooltip = tooltips.get(element)
    clearTimeout(tooltip?.pause)
    tooltips.delete(element)
    if (tooltip?.isAwake) (await loadPopper())?.vTooltip.beforeUnmount(element)
  },
}

declare module 'vue' {
  interface GlobalDirectives {
    vTooltip: typeof directive
  }
}

/** `v-tooltip:right="{ content: 'Back' }"`. */
export const TooltipPlugin = {
  install(app: App, { ENABLED }: { ENABLED: boolean }) {
    app.directive('tooltip', ENABLED ? directive : {})
  },
}
