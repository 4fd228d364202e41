import { expect, test, vi } from 'vitest'
import { createApp, h, nextTick, ref } from 'vue'
import { tameSecondPresses, useSteadyPresses } from './steady-presses'

document.getAnimations = () => []
tameSecondPresses()

const [claim, nextClaim, abandon, words] = ['button', 'button', 'button', 'p'].map((name) =>
  document.createElement(name),
)
abandon!.textContent = 'Abandon'
const link = document.createElement('a')
let now = 0

/** Whether somebody who presses here reaches what is there. */
function press(there: Element, after: number, x = 100, touched?: Element) {
  now += after
  const draw = (shown: Element) => {
    document.elementFromPoint = () => shown
    document.body.replaceChildren(shown)
  }
  draw(touched ?? there)
  const reached = vi.fn()
  for (const name of ['pointerdown', 'click']) there.addEventListener(name, reached, { once: true })
  const at = { clientX: x, clientY: 100, detail: 1, bubbles: true, cancelable: true }
  const down = new PointerEvent('pointerdown', { ...at, isPrimary: true, pointerType: 'touch' })
  Object.defineProperty(down, 'timeStamp', { value: now })
  document.body.firstChild!.dispatchEvent(down)
  draw(there)
  there.dispatchEvent(new MouseEvent('mousedown', at))
  there.dispatchEvent(new MouseEvent('click', at))
  return !!reached.mock.calls.length
}

test.each([
  ['the same button again', claim!, claim!, 300, 100, true],
  ['the same link, which has led there', link, link, 300, 100, false],
  ['what has taken its place', claim!, abandon!, 450, 105, false],
  ['what lay below it', claim!, words!, 450, 100, false],
  ['what has come where nothing was', words!, abandon!, 300, 100, false],
  ['that later', claim!, abandon!, 850, 100, true],
  ['the next notice, which is closed in the same way', claim!, nextClaim!, 550, 100, true],
  ['what stands elsewhere', claim!, abandon!, 300, 160, true],
])('a second press takes %s', (_, first, second, after, x, isTaken) => {
  press(first, 10_000)
  expect(press(second, after, x)).toBe(isTaken)
})

test.each(['textContent', 'ariaLabel', 'ariaPressed'] as const)(
  'a second press takes no button whose %s has changed',
  (name) => {
    press(claim!, 10_000)
    claim![name] = 'Give back'
    expect(press(claim!, 300)).toBe(false)
  },
)

test('a press counts although the page has moved before its click arrives', () => {
  document.body.replaceChildren(claim!)
  document.elementFromPoint = () => claim!
  const pressed = vi.spyOn(claim!, 'click')
  const at = { clientX: 300, clientY: 300, detail: 1, bubbles: true }
  claim!.dispatchEvent(new PointerEvent('pointerdown', { ...at, isPrimary: true }))
  document.body.dispatchEvent(new MouseEvent('click', at))
  expect(pressed).toHaveBeenCalledOnce()
})

test('a finger presses nothing that has come since it touched the screen', () => {
  expect(press(abandon!, 10_000, 100, claim)).toBe(false)
  expect(press(abandon!, 900)).toBe(true)
})

test('a second press takes no button that was too new for the first', () => {
  const held = [{ id: 'held', effect: { target: abandon } }] as unknown as Animation[]
  vi.spyOn(abandon!, 'getBoundingClientRect').mockReturnValue(new DOMRect(0, 0, 200, 200))
  vi.spyOn(document, 'getAnimations').mockReturnValueOnce(held)
  expect(press(abandon!, 10_000)).toBe(false)
  expect(press(abandon!, 300)).toBe(false)
  expect(press(abandon!, 300)).toBe(true)
})

test.each([
  ['a conversation', '<a>Leila</a>', false],
  ['a notice', '<button>Close</button>', true],
])('the focus when %s is pressed that has just moved', (_, markup, writesOn) => {
  document.body.innerHTML = `<input><div>${markup}</div>`
  const [field, moved] = document.body.children as unknown as [HTMLElement, HTMLElement]
  field.focus()
  document.elementFromPoint = () => moved
  const held = [{ id: 'held', effect: { target: moved } }] as unknown as Animation[]
  vi.spyOn(document, 'getAnimations').mockReturnValueOnce(held)
  vi.spyOn(moved, 'getBoundingClientRect').mockReturnValue(new DOMRect(0, 0, 200, 200))
  document.body.dispatchEvent(new PointerEvent('pointerdown', { clientX: 150, clientY: 100, bubbles: true }))
  expect(document.activeElement === field).toBe(writesOn)
})

test.each([
  ['a ticked box keeps', new Event('input'), false],
  ['a colleague who was chosen from the list keeps', new InputEvent('input'), false],
  ['written text lifts', new InputEvent('input', { inputType: 'insertText' }), true],
])('%s the guard of second presses', (_, input, isTaken) => {
  press(claim!, 10_000)
  window.dispatchEvent(input)
  expect(press(abandon!, 300)).toBe(isTaken)
})

test('a press on a row that has just moved is one on the row, or its button, that was seen there', async () => {
  const names = ref(['Ward', 'Leila', 'Hana', 'Owen'])
  const filter = ref('')
  const opened: string[] = []
  const list = document.createElement('ul')
  createApp({
    setup() {
      useSteadyPresses(
        () => list.children,
        () => names.value,
        () => filter.value,
      )
      const link = (name: string) => h('a', { class: 'list-item__name', onClick: () => opened.push(name) })
      const button = (name: string) => h('button', { onClick: () => opened.push(`archive ${name}`) })
      return () => names.value.map((name) => h('li', { key: name }, [link(name), button(name)]))
    },
  }).mount(list)
  const held: Animation[] = []
  vi.spyOn(document, 'getAnimations').mockImplementation(() => held)
  for (const row of list.children) {
    const top = () => [...list.children].indexOf(row) * 50
    row.getBoundingClientRect = () => new DOMRect(0, top(), 200, 50)
    row.querySelector('button')!.getBoundingClientRect = () => new DOMRect(150, top(), 50, 50)
    row.animate = (_, options) => {
      const animation = { id: (options as KeyframeAnimationOptions).id, effect: { target: row } }
      return held[held.push(animation as unknown as Animation) - 1]!
    }
  }
  const thereAt = (y: number) => (held.length ? list : list.children[Math.floor(y / 50)]!.firstElementChild!)
  document.elementFromPoint = (_, y) => list.children[Math.floor(y / 50)]!.firstElementChild
  document.body.replaceChildren(list)
  vi.spyOn(performance, 'now').mockImplementation(() => now)
  vi.stubGlobal('requestAnimationFrame', (draw: () => void) => draw())
  const move = async (...order: string[]) => {
    names.value = order
    await nextTick()
    await nextTick()
  }
  const pressAt = (clientY: number, after: number, clientX = 100) => {
    const at = { clientX, clientY, detail: 1, bubbles: true, cancelable: true }
    const down = new PointerEvent('pointerdown', { ...at, isPrimary: true })
    Object.defineProperty(down, 'timeStamp', { value: (now += after) })
    const there = thereAt(clientY)
    there.dispatchEvent(down)
    there.dispatchEvent(new MouseEvent('click', at))
  }

  now += 10_000
  await move('Hana', 'Ward', 'Leila', 'Owen')
  pressAt(125, 400)
  held.length = 0
  pressAt(125, 600)
  expect(opened.splice(0)).toEqual(['Hana'])

  // Rows that move again and again: what counts is what stood there half a second before.
  now += 10_000
  await move('Leila', 'Hana', 'Ward', 'Owen')
  now += 50
  await move('Owen', 'Leila', 'Hana', 'Ward')
  pressAt(75, 300)
  pressAt(125, 140, 175)
  now += 10
  await move('Ward', 'Owen', 'Leila', 'Hana')
  pressAt(175, 450)
  expect(opened.splice(0)).toEqual(['Ward', 'archive Leila', 'Ward'])

  // Nobody looks for a conversation and means one that this has left out.
  now += 10_000
  filter.value = 'n'
  await move('Hana', 'Owen')
  pressAt(25, 400)
  expect(opened).toEqual(['Hana'])
})
