/*
 * Checks the pure parts of the growth chart with small graphs: the building of nodes and links,
 * the zoom steps, the fitting into the window and the first places. No canvas or worker is needed.
 */
import { expect, test } from 'vitest'
import { firstPlaces } from './first-places'
import { buildGrowthGraph } from './growth-graph'
import type { View } from './view'
import { placesOf, zoomed } from './view'

test('people are linked to their teams, and to an organisation only if they have no team there', () => {
  const user = (id: string, is_guest = false) => ({ id, type: 'user' as const, name: id, is_guest })
  const team = (id: string, members: string[]) => ({ id, type: 'team' as const, name: id, members })
  // "gone" is no known user, "empty" has no members and "nobody" has neither members nor teams, so
  // none of them may appear in the graph.
  const { nodes, links, counts } = buildGrowthGraph({
    users: [user('amelia'), user('tom'), user('ruth', true)],
    teams: [team('icu', ['amelia', 'gone']), team('ward', ['amelia']), team('empty', [])],
    orgs: [
      {
        id: 'harbourside',
        type: 'org',
        members: ['amelia', 'tom'],
        teams: ['icu', 'ward', 'empty'],
      },
      { id: 'nobody', type: 'org', members: [], teams: [] },
    ],
  })
  // Links hold indexes, so they are turned back into ids to be readable.
  const nameOf = (place: number) => nodes[place]!.id
  expect(links.map(({ source, target }) => `${nameOf(source)} ${nameOf(target)}`)).toEqual([
    'amelia icu',
    'amelia ward',
    'icu harbourside',
    'ward harbourside',
    'tom harbourside',
  ])
  expect(nodes.map(({ type }) => type)).toEqual(['user', 'user', 'guest', 'team', 'team', 'org'])
  // The guest counts as a user; the empty team and organisation are not counted.
  expect(counts).toEqual({ users: 3, teams: 2, orgs: 1 })
})

test('zooming in enlarges by half, zooming out halves, and never below the whole graph', () => {
  const steps = ['zoom-in', 'zoom-in', 'zoom-out', 'zoom-out'] as const
  let zoom = 1
  // The last step would halve 1.125 to 0.5625, so it stops at 1.
  expect(steps.map((step) => (zoom = zoomed(zoom, step)))).toEqual([1.5, 2.25, 1.125, 1])
})

test('the graph is centred in a square, also when all nodes have the same position', () => {
  const view: View = { width: 1000, height: 600, padding: 60, zoom: 1, pan: [0, 0] }
  // The square has a side of 600 - 2 * 60 = 480 px around the centre (500, 300). Each axis is
  // stretched to fill it, although the nodes span 10 by 20.
  expect([...placesOf(Float32Array.of(0, 0, 10, 20), view)]).toEqual([260, 60, 740, 540])
  // A single node has no extent to divide by and has to land in the centre.
  expect([...placesOf(Float32Array.of(3, 4), view)]).toEqual([500, 300])
})

test('all nodes are apart before the simulation starts', () => {
  const people = 300
  // Seven groups share the people; the remaining three nodes have no links.
  const links = Array.from({ length: people }, (_, source) => ({ source, target: people + (source % 7) }))
  const places = firstPlaces(people + 10, links)
  const gaps = places.flatMap(({ x, y }, node) =>
    places.slice(0, node).map((other) => Math.hypot(other.x - x, other.y - y)),
  )
  expect(Math.min(...gaps)).toBeGreaterThan(1)
})
