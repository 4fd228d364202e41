import type { SimulationNodeDatum } from 'd3-force'
import { forceLink, forceManyBody, forceSimulation, forceX, forceY } from 'd3-force'
import { firstPlaces } from './first-places'
import type { GraphLink } from './growth-graph'

/** Calculates the layout of a graph in a worker, so that the page stays responsive. */
export interface LayoutTask {
  count: number
  links: Pick<GraphLink, 'source' | 'target'>[]
}

export interface LayoutStep {
  positions: Float32Array
  isDone: boolean
}

/** Large graphs get fewer ticks, because their first positions are good and each tick is slow. */
const ticksFor = (count: number) => Math.round(Math.min(300, Math.max(30, 800_000 / count)))
const beginning = 0.3
const end = 0.001
/** How often the page gets the current positions (ms). */
const showEvery = 400

self.onmessage = ({ data: { count, links } }: MessageEvent<LayoutTask>) => {
  const nodes: SimulationNodeDatum[] = firstPlaces(count, links)
  const ticks = ticksFor(count)
  const simulation = forceSimulation(nodes)
    .alpha(beginning)
    .alphaDecay(1 - (end / beginning) ** (1 / ticks))
    .force('charge', forceManyBody().strength(-100).theta(1.2))
    .force('link', forceLink(links))
    .force('x', forceX())
    .force('y', forceY())
    .stop()

  const show = (isDone: boolean) => {
    const positions = Float32Array.from(nodes.flatMap(({ x = 0, y = 0 }) => [x, y]))
    self.postMessage({ positions, isDone } satisfies LayoutStep, { transfer: [positions.buffer] })
  }
  let shown = performance.now()
  for (let tick = 0; tick < ticks; tick++) {
    simulation.tick()
    if (performance.now() - shown < showEvery) continue
    show(false)
    shown = performance.now()
  }
  show(true)
}
