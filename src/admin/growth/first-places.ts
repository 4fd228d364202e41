import type { GraphLink } from './growth-graph'

export interface Place {
  x: number
  y: number
}

/** The room that a node has among others, as the forces spread them. */
const room = 2200
const goldenAngle = Math.PI * (3 - Math.sqrt(5))

/**
 * Where the nodes stand before any force moves them: people around a group of theirs, teams around their organisation,
 * and what belongs to nothing around the middle. Each has room for all that belong to it, so that little is left to do.
 * Groups come after their members in the list of nodes.
 */
export function firstPlaces(count: number, links: Pick<GraphLink, 'source' | 'target'>[]): Place[] {
  const middle = count
  const groupOf = new Int32Array(count).fill(middle)
  for (const { source, target } of links) groupOf[source] = target

  const sizes = new Float64Array(count + 1).fill(1)
  groupOf.forEach((group, node) => (sizes[group]! += sizes[node]!))

  const places: Place[] = []
  places[middle] = { x: 0, y: 0 }
  const taken = new Float64Array(count + 1)
  for (let node = count - 1; node >= 0; node--) {
    const group = groupOf[node]!
    const size = sizes[node]!
    const distance = Math.sqrt(((taken[group]! + size / 2) * room) / Math.PI)
    taken[group]! += size
    const angle = node * goldenAngle
    const { x, y } = places[group]!
    places[node] = { x: x + distance * Math.cos(angle), y: y + distance * Math.sin(angle) }
  }
  return places.slice(0, count)
}
