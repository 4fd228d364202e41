import '@/shared/styles/index.css'
import '@/shared/styles/more-icons.css'
import './chart.css'
import type { FromChart, ToChart } from './frame-messages'
import { hear } from './frame-messages'
import type { GraphNode, GrowthGraph } from './growth-graph'
import type { LayoutStep } from './layout.worker'
import LayoutWorker from './layout.worker?worker'
import type { View, ZoomStep } from './view'
import { nodeScale, placer, zoomed } from './view'

/** The page in the frame of the growth chart: draws the network and lets it be moved. */

const canvas = document.querySelector('canvas')!
const pen = canvas.getContext('2d')!
const tip = document.querySelector<HTMLElement>('#tip')!
const tools = document.querySelector<HTMLElement>('#tools')!

const radii: Record<GraphNode['type'], number> = { user: 4, guest: 4, team: 7, org: 9 }

const view: View = { width: 0, height: 0, padding: 0, zoom: 1, pan: [0, 0] }
let graph: GrowthGraph | undefined
let positions: Float32Array | undefined
let places: [x: number, y: number][] = []
let layout: Worker | undefined

const tell = (message: FromChart) => window.top!.postMessage(message, location.origin)

const colour = (name: string) => getComputedStyle(document.documentElement).getPropertyValue(`--${name}`)

/** One stroke for all lines of a kind and one fill for all nodes: tens of thousands are drawn in a frame. */
function draw(): void {
  const { width, height } = view
  const sharpness = window.devicePixelRatio
  Object.assign(canvas, { width: width * sharpness, height: height * sharpness })
  pen.scale(sharpness, sharpness)
  tools.hidden = !positions
  if (!graph || !positions) return
  const { nodes, links } = graph
  places = nodes.map((_, node) => placeOf(node))
  const scale = nodeScale(view)

  pen.lineWidth = Math.min(1, Math.max(0.2, scale))
  pen.globalAlpha = Math.min(1, Math.max(0.75, scale))
  for (const kind of ['user-link', 'team-link'] as const) {
    pen.beginPath()
    for (const { source, target, type } of links) {
      if (type !== kind) continue
      pen.moveTo(...places[source]!)
      pen.lineTo(...places[target]!)
    }
    pen.strokeStyle = colour(kind)
    pen.stroke()
  }
  pen.globalAlpha = 1
  for (const kind of ['user', 'guest', 'team', 'org'] as const) {
    const radius = radii[kind] * scale
    pen.beginPath()
    nodes.forEach(({ type }, node) => {
      const [x, y] = places[node]!
      if (type !== kind || x < -radius || y < -radius || x > width + radius || y > height + radius) return
      pen.moveTo(x + radius, y)
      pen.arc(x, y, radius, 0, 2 * Math.PI)
    })
    pen.fillStyle = colour(kind)
    pen.fill()
  }
}

let placeOf: ReturnType<typeof placer> = () => [0, 0]
function place(): void {
  if (positions) placeOf = placer(positions, view)
}

let isWaiting = false
/** At most once a frame, however often something moves. */
function redraw(): void {
  if (isWaiting) return
  isWaiting = true
  requestAnimationFrame(() => {
    isWaiting = false
    place()
    draw()
  })
}

function setZoom(step: ZoomStep): void {
  view.zoom = zoomed(view.zoom, step)
  if (view.zoom === 1) view.pan = [0, 0]
  document.querySelector<HTMLElement>('#whole')!.hidden = view.zoom === 1
  redraw()
}

function show(data: GrowthGraph): void {
  layout?.terminate()
  graph = data
  positions = undefined
  setZoom(1)
  const noResults = !data.nodes.length
  if (noResults) return tell({ renderDone: true, noResults })
  layout = new LayoutWorker()
  layout.onmessage = ({ data: step }: MessageEvent<LayoutStep>) => {
    positions = step.positions
    redraw()
    if (step.isDone) tell({ renderDone: true, noResults })
  }
  const links = data.links.map(({ source, target }) => ({ source, target }))
  layout.postMessage({ count: data.nodes.length, links })
}

function showTip({ clientX, clientY }: PointerEvent): void {
  const scale = nodeScale(view)
  const reach = Math.max(3, 2 * scale)
  const found = graph?.nodes.findLast(({ name, type }, node) => {
    const [x, y] = places[node] ?? [NaN, NaN]
    return !!name && Math.hypot(x - clientX, y - clientY) <= radii[type] * scale + reach
  })
  tip.hidden = !found
  if (!found) return
  const count = document.createElement('b')
  count.textContent = String(found.membersCount)
  tip.replaceChildren(...(found.membersCount ? [count] : []), found.name!)
  tip.dataset.type = found.type
  tip.classList.toggle('raised', clientY > view.height - 60)
}

/** Dragging moves what is zoomed in; a press zooms. */
function followPointer(): void {
  let start: { x: number; y: number; pan: View['pan'] } | undefined
  let wasMoved = false
  const clickMode = ({ altKey }: MouseEvent | KeyboardEvent) => (altKey ? 'zoom-out' : 'zoom-in')

  canvas.addEventListener('pointerdown', (event) => {
    canvas.setPointerCapture(event.pointerId)
    start = { x: event.clientX, y: event.clientY, pan: view.pan }
    wasMoved = false
  })
  canvas.addEventListener('pointermove', (event) => {
    if (!start) return showTip(event)
    const [x, y] = [event.clientX - start.x, event.clientY - start.y]
    wasMoved ||= Math.hypot(x, y) > 4
    if (!wasMoved || view.zoom === 1) return
    canvas.dataset.mode = 'pan'
    view.pan = [start.pan[0] + x, start.pan[1] + y]
    redraw()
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
    if (step) setZoom(step === '1' ? 1 : (step as ZoomStep))
  })
  for (const press of ['keydown', 'keyup'] as const)
    window.addEventListener(press, (event) => {
      canvas.dataset.mode = clickMode(event)
      if (press === 'keyup' && event.key === 'Escape') setZoom(1)
    })
}

followPointer()
new ResizeObserver(() => {
  Object.assign(view, { width: window.innerWidth, height: window.innerHeight })
  redraw()
}).observe(document.documentElement)

hear<ToChart>((message) => {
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
