/*
 * Runs the chart as an exchange of messages with the parent window: `init` is answered with
 * `ready`, and `data` starts a worker that computes the layout. Each step of the worker replaces
 * `positions` and asks for a drawing, which converts them to `places` in pixels. Drawing, dragging
 * and the tip share the module's variables, so the tip finds nodes where they were last drawn. The
 * listener for messages is added last, when everything it uses exists.
 */
import '@/shared/styles/index.css'
import '@/shared/styles/more-icons.css'
import './chart.css'
import type { FromChart, ToChart } from './frame-messages'
import { hear } from './frame-messages'
import type { GraphNode, GrowthGraph } from './growth-graph'
import type { LayoutStep } from './layout.worker'
import LayoutWorker from './layout.worker?worker'
import type { View, ZoomStep } from './view'
import { nodeScale, placesOf, zoomed } from './view'

/** The page in the frame of the growth chart: draws the graph, which can be moved and zoomed. */

const canvas = document.querySelector('canvas')!
const pen = canvas.getContext('2d')!
const tip = document.querySelector<HTMLElement>('#tip')!
const tools = document.querySelector<HTMLElement>('#tools')!

/**
 * Radii before `nodeScale` is applied. Drawing and the search for the tip both use them, so a
 * circle and its sensitive area stay in step.
 */
const radii: Record<GraphNode['type'], number> = { user: 4, guest: 4, team: 7, org: 9 }

/**
 * The size stays 0 until the observer at the end first reports. Zoom 1 shows the whole graph.
 */
const view: View = { width: 0, height: 0, padding: 0, zoom: 1, pan: [0, 0] }
let graph: GrowthGraph | undefined
/**
 * Undefined from the arrival of new data until the first step of the layout; meanwhile the canvas
 * is blank and the tools are hidden.
 */
let positions: Float32Array | undefined
/** The positions of the nodes in the window (px), before panning. */
let places: Float32Array = new Float32Array()
let layout: Worker | undefined

/**
 * The target origin makes the browser drop the message if the parent has another origin.
 */
const tell = (message: FromChart) => window.parent.postMessage(message, location.origin)

/**
 * Read anew for each drawing, so a redraw is enough after a switch to dark mode.
 */
const colour = (name: string) => getComputedStyle(document.documentElement).getPropertyValue(`--${name}`)

/** The visible part of the graph. */
interface Part {
  /**
   * In the coordinates of `places`, so the pan is already subtracted.
   */
  left: number
  top: number
  right: number
  bottom: number
}

/** The number of circles filled in one path, because browsers take far longer for all of them at once. */
const fillTogether = 200

function drawLinks({ links }: GrowthGraph, { left, top, right, bottom }: Part): void {
  const scale = nodeScale(view)
  pen.lineWidth = Math.min(1, Math.max(0.2, scale))
  pen.globalAlpha = Math.min(1, Math.max(0.75, scale))
  // One path per kind, because a stroke has a single colour for its whole path.
  for (const kind of ['user-link', 'team-link'] as const) {
    pen.beginPath()
    for (const { source, target, type } of links) {
      if (type !== kind) continue
      const [x1, y1] = [places[2 * source]!, places[2 * source + 1]!]
      const [x2, y2] = [places[2 * target]!, places[2 * target + 1]!]
      // Skips a link only if both ends lie beyond the same edge. One with both ends outside may
      // still cross the window.
      const isBeside = (x1 < left && x2 < left) || (x1 > right && x2 > right)
      if (isBeside || (y1 < top && y2 < top) || (y1 > bottom && y2 > bottom)) continue
      pen.moveTo(x1, y1)
      pen.lineTo(x2, y2)
    }
    pen.strokeStyle = colour(kind)
    pen.stroke()
  }
  // Otherwise the nodes would be drawn with the transparency of the links.
  pen.globalAlpha = 1
}

function drawNodes({ nodes }: GrowthGraph, { left, top, right, bottom }: Part): void {
  // Later kinds cover earlier ones, so organisations end up on top.
  for (const kind of ['user', 'guest', 'team', 'org'] as const) {
    const radius = radii[kind] * nodeScale(view)
    pen.fillStyle = colour(kind)
    pen.beginPath()
    let count = 0
    nodes.forEach(({ type }, node) => {
      const [x, y] = [places[2 * node]!, places[2 * node + 1]!]
      if (type !== kind || x < left - radius || y < top - radius) return
      if (x > right + radius || y > bottom + radius) return
      // Without this move, the arc would be joined to the previous circle by a line.
      pen.moveTo(x + radius, y)
      pen.arc(x, y, radius, 0, 2 * Math.PI)
      // Of 450 visible circles, 400 are filled here in two paths and the last 50 after the loop.
      if (++count % fillTogether) return
      pen.fill()
      pen.beginPath()
    })
    pen.fill()
  }
}

/** The pan position at the last drawing. */
let drawnAt: View['pan'] = [0, 0]

function draw(): void {
  const { width, height, pan } = view
  const [x, y] = pan
  const sharpness = window.devicePixelRatio
  // Setting the size also clears the canvas and resets its transformation, so the scale below does
  // not add up over drawings.
  Object.assign(canvas, { width: width * sharpness, height: height * sharpness })
  // The new picture contains the whole pan, so the shift by `moveTo` has to go.
  canvas.style.translate = ''
  drawnAt = pan
  tools.hidden = !positions
  places = positions ? placesOf(positions, view) : new Float32Array()
  if (!graph || !positions) return
  pen.scale(sharpness, sharpness)
  pen.translate(x, y)
  // A pan of 100 px to the right in a window 800 px wide shows the range from -100 to 700.
  const seen = { left: -x, top: -y, right: width - x, bottom: height - y }
  drawLinks(graph, seen)
  drawNodes(graph, seen)
}

let isWaiting = false
/** Draws at the next frame. Further calls until then have no effect. */
function redraw(): void {
  if (isWaiting) return
  isWaiting = true
  requestAnimationFrame(() => {
    // Reset before drawing, so that a later request gets a frame of its own.
    isWaiting = false
    draw()
  })
}

const restTime = 80
let rest: ReturnType<typeof setTimeout> | undefined
/**
 * Moves the finished picture, which is faster than drawing it, and draws the uncovered parts when the pointer
 * rests.
 */
function moveTo(pan: View['pan']): void {
  view.pan = pan
  // Only the difference to the drawn pan: drawn at 20 and moved to 50 shifts the picture by 30 px.
  canvas.style.translate = `${pan[0] - drawnAt[0]}px ${pan[1] - drawnAt[1]}px`
  clearTimeout(rest)
  rest = setTimeout(redraw, restTime)
}

function setZoom(step: ZoomStep): void {
  view.zoom = zoomed(view.zoom, step)
  // The whole graph is always centred, and dragging is off at this zoom.
  if (view.zoom === 1) view.pan = [0, 0]
  document.querySelector<HTMLElement>('#whole')!.hidden = view.zoom === 1
  redraw()
}

function show(data: GrowthGraph): void {
  // Stops the layout of the previous graph, whose positions would not fit the new nodes.
  layout?.terminate()
  graph = data
  positions = undefined
  setZoom(1)
  const noResults = !data.nodes.length
  // An empty graph needs no worker, so the end is reported at once.
  if (noResults) return tell({ renderDone: true, noResults })
  layout = new LayoutWorker()
  layout.onmessage = ({ data: step }: MessageEvent<LayoutStep>) => {
    positions = step.positions
    redraw()
    if (step.isDone) tell({ renderDone: true, noResults })
  }
  // The worker gets only the indexes, in the order of `nodes`, and its positions come back in that
  // order.
  const links = data.links.map(({ source, target }) => ({ source, target }))
  layout.postMessage({ count: data.nodes.length, links })
}

function showTip({ clientX, clientY }: PointerEvent): void {
  const scale = nodeScale(view)
  // At scale 0.5 a team reacts within 3.5 + 3 = 6.5 px of its centre.
  const reach = Math.max(3, 2 * scale)
  const [x, y] = [clientX - view.pan[0], clientY - view.pan[1]]
  // The last match wins, because groups come later in the list and are drawn over people.
  const found = graph?.nodes.findLast(
    ({ name, type }, node) =>
      !!name && Math.hypot(places[2 * node]! - x, places[2 * node + 1]! - y) <= radii[type] * scale + reach,
  )
  tip.hidden = !found
  if (!found) return
  const count = document.createElement('b')
  count.textContent = String(found.membersCount)
  // Strings become text nodes here, so a name is not read as markup. A count of 0 is left out.
  tip.replaceChildren(...(found.membersCount ? [count] : []), found.name!)
  tip.dataset.type = found.type
  tip.classList.toggle('raised', clientY > view.height - 60)
}

/** Lets the user drag the graph to move it and click to zoom. */
function followPointer(): void {
  let start: { x: number; y: number; pan: View['pan'] } | undefined
  let wasMoved = false
  const clickMode = ({ altKey }: MouseEvent | KeyboardEvent) => (altKey ? 'zoom-out' : 'zoom-in')

  canvas.addEventListener('pointerdown', (event) => {
    // Keeps the moves coming when the pointer leaves the canvas during a drag.
    canvas.setPointerCapture(event.pointerId)
    start = { x: event.clientX, y: event.clientY, pan: view.pan }
    wasMoved = false
  })
  canvas.addEventListener('pointermove', (event) => {
    if (!start) return showTip(event)
    const [x, y] = [event.clientX - start.x, event.clientY - start.y]
    // Up to 4 px still count as a click. Once set, it lasts until the next press, because the
    // click event follows `pointerup`.
    wasMoved ||= Math.hypot(x, y) > 4
    if (!wasMoved || view.zoom === 1) return
    canvas.dataset.mode = 'pan'
    moveTo([start.pan[0] + x, start.pan[1] + y])
  })
  for (const end of ['pointerup', 'pointercancel'] as const)
    canvas.addEventListener(end, (event) => {
      start = undefined
      canvas.dataset.mode = clickMode(event)
    })
  canvas.addEventListener('click', (event) => {
    if (positions && !wasMoved) setZoom(clickMode(event))
  })
  tools.addEventListener('click', ({ target }) => {
    const step = (target as Element).closest('button')?.dataset.zoom
    // The attribute is text, while the step to the whole graph is the number 1.
    if (step) setZoom(step === '1' ? 1 : (step as ZoomStep))
  })
  for (const press of ['keydown', 'keyup'] as const)
    window.addEventListener(press, (event) => {
      canvas.dataset.mode = clickMode(event)
      if (press === 'keyup' && event.key === 'Escape') setZoom(1)
    })
}

followPointer()
// An observer also reports once when it starts, which gives the first size.
new ResizeObserver(() => {
  Object.assign(view, { width: window.innerWidth, height: window.innerHeight })
  redraw()
}).observe(document.documentElement)

hear<ToChart>((message) => {
  // The checks are separate because `init` carries `isDark` as well and has to pass both.
  if ('isDark' in message) {
    document.documentElement.classList.toggle('dark-mode', message.isDark)
    redraw()
  }
  if ('init' in message) {
    view.padding = message.graphPadding
    tell({ ready: true })
  }
  if ('data' in message) show(message.data)
})
