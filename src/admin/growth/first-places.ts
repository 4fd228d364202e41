import type { GraphLink } from './growth-graph'

export interface Place {
  x: number
  y: number
}

/** The area that each node takes up when the forces have spread them. */
const room = 2200
const goldenAngle = Math.PI * (3 - Math.sqrt(5))

/**
 * Gives the positions of the nodes before the simulation: people around one of their groups, teams around
 * their organisation, nodes without a group around the centre. Each has room for all its members, so that the
 * simulation has little left to do. In the list of nodes, groups must come after their members.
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
