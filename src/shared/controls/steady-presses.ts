import { nextTick, watch } from 'vue'
import { persist } from '@/core/persist'

/** So long before it lands, nobody takes back a press (ms). */
export const pressTime = 300

/** Nobody finds and presses a row or a message that soon after it has moved (ms). */
export const rowTime = 500

/** So long a button that does something else, or the same to somebody else, takes no press (ms). */
const newButtonTime = 700

/** So long after the first press comes the second one of somebody who presses twice (ms), and so far from it (px). */
export const secondPressTime = 800
const secondPressReach = 20

/** Whoever lets go further away has dragged something, or changed their mind (px). */
const releaseReach = 10

/**
 * Who goes back twice, puts away one notice after the other, or presses again what took no press, has seen what came.
 * That takes them a little longer (ms).
 */
export const nextPressTime = 500

let lastClick = -Infinity

/** Whether this is what a click has just done: an answer takes longer, and may come just before the next press. */
export const followsClick = (): boolean => performance.now() - lastClick < 100

/** Takes no press for a moment: it has come by itself to where somebody may be about to press. */
export const hold = (element: Element, duration = pressTime) =>
  element.animate?.({ pointerEvents: ['none', 'none'] }, { duration, id: 'held' })

/** The same for what comes over a page: whoever is about to press there means what lies below. */
export const letThrough = (element: Element) =>
  element.animate?.({ pointerEvents: ['none', 'none'] }, rowTime)

/** A button that has gone by itself leaves glass in its place for whoever is about to press it. */
export function leaveGlass(button: Element): void {
  const { left, top, width, height } = button.getBoundingClientRect()
  const glass = document.createElement('div')
  glass.style.cssText = `position: fixed; z-index: 9999; left: ${left}px; top: ${top}px; width: ${width}px; height: ${height}px`
  glass.addEventListener('mousedown', (event) => event.preventDefault())
  document.body.append(glass)
  setTimeout(() => glass.remove(), 1200)
}

/** What comes or goes by itself also moves all that follows. */
export function holdWithNext(element: Element): void {
  for (let next: Element | null = element; next; next = next.nextElementSibling) hold(next)
}

type Places = [pressed: HTMLElement, place: DOMRect][]

export const placeOf = (element: HTMLElement): Places[number] => [element, element.getBoundingClientRect()]

const contains = ({ left, right, top, bottom }: DOMRect, x: number, y: number) =>
  x >= left && x < right && y >= top && y < bottom

const overlap = (one: DOMRect, other: DOMRect) =>
  one.left < other.right && other.left < one.right && one.top < other.bottom && other.top < one.bottom

const liesAt = (element: Element, x: number, y: number) => contains(element.getBoundingClientRect(), x, y)

/** What has come to where something else stood. */
function newcomers(before: Places, now: Iterable<HTMLElement>): HTMLElement[] {
  const last = new Map(before)
  return [...now].filter((element) => {
    const place = element.getBoundingClientRect()
    const own = last.get(element)
    if (own?.x === place.x && own.y === place.y) return false
    return before.some(([other, taken]) => other !== element && overlap(taken, place))
  })
}

/** What is held must not let a press through to what lies below, and has none where something lies over it. */
function heldAt(x: number, y: number): HTMLElement | undefined {
  const held = document.getAnimations().filter(({ id }) => id === 'held')
  return held
    .map(({ effect }) => (effect as KeyframeEffect).target as HTMLElement)
    .find((element) => {
      if (!liesAt(element, x, y)) return false
      element.style.setProperty('pointer-events', 'auto', 'important')
      const isOnTop = element.contains(document.elementFromPoint(x, y))
      element.style.removeProperty('pointer-events')
      return isOnTop
    })
}

/** Opens the record of a row. In a table the row does so itself. */
const rowLink = 'a.list-item__name, .menu-row > a, tr'

/** Nobody sees what stands somewhere for less time (ms). */
const glance = 100

/** When somebody has scrolled last: they press what they have stopped at. */
let lastScroll = -Infinity

function followScrolling(): void {
  let lastPush = -Infinity
  for (const name of ['wheel', 'touchmove'])
    window.addEventListener(name, ({ timeStamp }) => (lastPush = timeStamp), { capture: true, passive: true })
  // It glides on, and the page scrolls by itself, too.
  const glide = ({ timeStamp }: Event) => {
    if (timeStamp - Math.max(lastPush, lastScroll) < 150) lastScroll = timeStamp
  }
  window.addEventListener('scroll', glide, { capture: true, passive: true })
}

/** What stood where until it moved. Whoever presses means what they have seen there half a second before. */
export class PlacesBefore {
  private past: { until: number; places: Places }[] = []

  /** To be told before anything moves; it stays on screen until the next frame. */
  remember(placesNow: () => Places): void {
    const now = performance.now()
    if (this.past.some(({ until }) => now - until < glance)) return
    const moment = { until: Infinity, places: placesNow() }
    requestAnimationFrame(() => (moment.until = performance.now()))
    this.past = [...this.past.filter(({ until }) => now - until < rowTime), moment]
  }

  forget(): void {
    this.past = []
  }

  seenAt({ timeStamp, clientX: x, clientY: y }: MouseEvent, placesNow: Places = []): HTMLElement | undefined {
    const moment = this.past.find(({ until }) => until > lastScroll && timeStamp - until < rowTime)
    return (moment?.places ?? placesNow).find(([, place]) => contains(place, x, y))?.[0]
  }
}

/** For rows that have just moved. */
const placesBefore = new WeakMap<Element, PlacesBefore>()

const rowButton = 'button, input'

/** Buttons lie over their row, or beside it. */
function placesIn(row: HTMLElement): Places {
  const buttons = [...row.querySelectorAll<HTMLElement>(rowButton)].filter((button) =>
    button.checkVisibility({ opacityProperty: true, visibilityProperty: true }),
  )
  return [...buttons, row].map(placeOf)
}

/**
 * Rows change places as news and answers come. Whoever is about to press one of them would hit another, and write to
 * the wrong person: for a moment a press there is one on the row, or its button, that has just stood there. Whoever has
 * chosen themselves what is listed means what has come. Nobody is picked like that.
 */
export function useSteadyPresses(
  drawn: () => Iterable<Element> | undefined,
  rows: () => unknown[],
  chosen: () => unknown = () => undefined,
): void {
  const seen = new PlacesBefore()
  const drawnRows = () => [...(drawn() ?? [])] as HTMLElement[]

  watch([rows, chosen], async ([, choice], [, earlier]) => {
    if (choice !== earlier) return seen.forget()
    const before = drawnRows().map(placeOf)
    seen.remember(() => before.flatMap(([row]) => placesIn(row)))
    await nextTick()
    for (const row of newcomers(before, drawnRows())) {
      placesBefore.set(row, seen)
      hold(row, rowTime)
    }
  })
}

/**
 * Buttons that come and go with what they do: whoever presses one twice must not hit what has taken its place, which
 * may undo it, or do the same to somebody else. So a button that comes to where another one was takes no press at first,
 * however long it was disabled: `names` also tells when that ends.
 */
export function useSteadyButtons(
  buttons: () => Iterable<Element> | null | undefined,
  names: () => unknown[],
): void {
  /** Where each stood when it could be pressed last. */
  const known = new Map<HTMLElement, DOMRect>()
  const isEnabled = (button: Element) => !button.matches(':disabled') && !button.querySelector(':disabled')
  const drawn = () => [...(buttons() ?? [])] as HTMLElement[]

  watch(names, async () => {
    const enabled = drawn().filter(isEnabled)
    if (enabled.length === drawn().length) known.clear()
    for (const button of enabled) known.set(...placeOf(button))
    await nextTick()
    for (const button of newcomers([...known], drawn())) hold(button, newButtonTime)
  })
}

const clickable = 'a, button, [role=option], tr'
/** Labels pass their click on. */
export const pressable = `${clickable}, label, select, [type=checkbox], [type=radio]`

/** Each press would open another tab, or save the file once more. A link within the page has led there by then. */
const onceOnly = 'a, :has(> .icon-download)'

/** Boxes are also ticked by their label. */
const isTicked = (button: Element) => ((button as HTMLLabelElement).control ?? button).matches(':checked')

/**
 * A button that has done its work may say by now that it would undo it, a link that it has led there. To answer another
 * call is another deed.
 */
export const deedOf = (button: Element): string =>
  [
    button.textContent,
    button.ariaLabel,
    button.ariaExpanded,
    button.ariaCurrent,
    button.ariaPressed,
    isTicked(button),
    button.closest('.call-toast')?.textContent,
  ].join()

function buttonAt(x: number, y: number) {
  const button = document.elementFromPoint(x, y)?.closest(pressable)
  return { button, deed: button && deedOf(button) }
}

/** Menus and dialogs that are closed fade away. */
const isThere = (button: Element) =>
  button.checkVisibility({ visibilityProperty: true }) && !button.closest('[inert]')

/** What is disabled tells nobody that it is pressed, and takes the focus all the same. */
function keepFocus() {
  const active = document.activeElement as HTMLElement | null
  const signal = AbortSignal.timeout(pressTime)
  active?.addEventListener('focusout', () => setTimeout(() => active.focus()), { once: true, signal })
}

/** A page that is loaded anew comes under the same finger. */
const lastPress = 'lastPress'

interface Press extends Partial<ReturnType<typeof buttonAt>> {
  x: number
  y: number
  time: number
  /** Browsers give a finger's press to a button that it has only just missed. */
  hit?: Element | null
}

/**
 * Whoever presses twice means one thing: when the button has gone, or does something else, no second press counts
 * there. What was there before can be pressed as fast as anybody likes, and so can whatever stands elsewhere.
 */
export function tameSecondPresses(): void {
  followScrolling()
  let first: Press | undefined = persist.getItem<Press>(lastPress, null, { sessionStorage }) ?? undefined
  if (first) first.time -= performance.timeOrigin
  window.addEventListener('pagehide', () => {
    if (!first) return
    const { x, y, time } = first
    persist.setItem(lastPress, { x, y, time: time + performance.timeOrigin }, { sessionStorage })
  })
  /** The one before, if the last was a second press. */
  let repeated: Press | undefined
  let isDropped = false
  let isTouch = false
  /** The row or button that was pressed, wherever it is by now. */
  let meant: HTMLElement | null | undefined

  function judge(event: PointerEvent) {
    const { clientX: x, clientY: y, timeStamp: time, target, isPrimary, pointerType } = event
    isTouch = pointerType === 'touch'
    const pause = first ? time - first.time : Infinity
    const isSecond = pause < secondPressTime && Math.hypot(x - first!.x, y - first!.y) < secondPressReach
    const held = heldAt(x, y)
    isDropped = !!held
    meant = undefined
    if (held) {
      // The second press is not meant for what has come, nor is the one after it.
      if (isSecond) return void (first!.time = time)
      // Whoever has chosen another conversation must not write on in this one.
      if (held.querySelector('a')) (document.activeElement as HTMLElement | null)?.blur()
      const seen = placesBefore.get(held)?.seenAt(event, placesIn(held))
      if (seen?.isConnected)
        meant = (seen.matches(`${rowButton}, tr`) ? seen : seen.querySelector(rowLink)) as HTMLElement | null
      first = { x, y, time, ...(meant ? { button: meant, deed: deedOf(meant) } : { button: null }) }
      return
    }
    if (!isPrimary) return
    // It goes nowhere already, but whoever goes on pressing has not looked up yet.
    if (target === document.documentElement) {
      first = isSecond ? { ...first!, time } : { x, y, time, button: null }
      return
    }
    if (isSecond) {
      const { button, deed } = buttonAt(first!.x, first!.y)
      const isOther = deed !== first!.deed || !!button?.matches(onceOnly)
      const isNew = button !== first!.button || !!button?.matches(':has(> .icon-back)')
      const hasPressed = first!.button !== null
      isDropped = pause < nextPressTime ? isOther || isNew : isOther && hasPressed
      if (isDropped && isOther && hasPressed) first!.time = time
    }
    if (isDropped) return
    repeated = isSecond ? first : undefined
    first = { x, y, time, ...buttonAt(x, y) }
    // A field that loses the focus may move the page, and the click arrives at what is there then.
    if (first.button?.matches(clickable)) meant = first.button as HTMLElement
  }
  // Keys press buttons, too: their clicks count no presses. The focus stays where it is.
  function drop(event: MouseEvent) {
    if (!event.detail) return
    // Browsers press what lies there when the finger leaves, and that may have come since it touched.
    if (isTouch && event.type === 'mousedown' && first) {
      first.hit = (event.target as Element).closest(pressable)
      const isBeside = first.hit !== (first.button ?? null)
      isDropped ||= buttonAt(first.x, first.y).button !== first.button
      isDropped ||= isBeside && !!repeated && first.hit !== repeated.hit
    }
    const isHere = !!first && Math.hypot(event.clientX - first.x, event.clientY - first.y) < releaseReach
    const isMissed =
      event.type === 'click' && isHere && meant && isThere(meant) && !meant.contains(event.target as Node)
    if (!isDropped || isMissed) lastClick = event.timeStamp
    if (isDropped || isMissed) {
      event.preventDefault()
      event.stopPropagation()
    }
    if (isMissed) meant!.click()
  }
  window.addEventListener('pointerdown', judge, { capture: true })
  function keepAway(event: Event) {
    if ((event.target as Element).closest(isDropped ? ':disabled' : 'button:disabled')) keepFocus()
    // Some things answer before the finger leaves.
    if (isDropped) event.stopPropagation()
  }
  for (const name of ['pointerdown', 'touchstart']) window.addEventListener(name, keepAway, { capture: true })
  for (const name of ['mousedown', 'click'] as const) window.addEventListener(name, drop, { capture: true })
  // Whoever has written something since means something else. Boxes and inserted mentions name no way of writing.
  const forget = (event: Event) => (event as InputEvent).inputType && (first = undefined)
  window.addEventListener('input', forget, { capture: true })
}
