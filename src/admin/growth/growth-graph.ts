/*
 * Turns lists of users, teams and organisations into one list of nodes with links by index. Users
 * are added first, then teams, then organisations, because a link needs both of its ends in the
 * list, and `firstPlaces` relies on groups coming after their members.
 */
import type { GrowthData } from '@/core/protocol/admin'

export interface GraphNode {
  id: string
  type: 'user' | 'guest' | 'team' | 'org'
  name?: string
  membersCount?: number
}

/** `source` and `target` are indexes in the list of nodes. */
export interface GraphLink {
  /**
   * The member is the source and its group the target.
   */
  source: number
  target: number
  type: 'user-link' | 'team-link'
}

export interface GrowthGraph {
  nodes: GraphNode[]
  links: GraphLink[]
  counts: { users: number; teams: number; orgs: number }
}

export const emptyGraph = (): GrowthGraph => ({
  nodes: [],
  links: [],
  counts: { users: 0, teams: 0, orgs: 0 },
})

/**
 * Builds the graph: people are linked to their teams, teams to their organisation. People without a team in
 * their organisation are linked to it directly.
 */
export function buildGrowthGraph({ users, teams, orgs }: GrowthData): GrowthGraph {
  const graph = emptyGraph()
  const { nodes, links, counts } = graph
  const placeOf = new Map<string, number>()
  const teamsOf = new Map<string, Set<string>>()

  const add = (node: GraphNode) => {
    // Stored before the push, when the length is the index of the new node. All kinds share this
    // map, so their ids must not collide.
    placeOf.set(node.id, nodes.length)
    nodes.push(node)
  }
  const link = (from: string, to: string, type: GraphLink['type']) => {
    const [source, target] = [placeOf.get(from), placeOf.get(to)]
    // Drops links to unknown ids. The comparison with undefined matters, as 0 is a valid index.
    if (source !== undefined && target !== undefined) links.push({ source, target, type })
  }

  for (const { id, name, is_guest } of users) add({ id, name, type: is_guest ? 'guest' : 'user' })
  counts.users = users.length

  for (const { id, name, members } of teams) {
    if (!members.length) continue
    add({ id, name, type: 'team', membersCount: members.length })
    counts.teams++
    for (const member of members) {
      link(member, id, 'user-link')
      teamsOf.set(member, (teamsOf.get(member) ?? new Set()).add(id))
    }
  }

  for (const { id, name, members, teams: own } of orgs) {
    if (!members.length && !own.length) continue
    add({ id, name, type: 'org', membersCount: members.length })
    counts.orgs++
    // Leaves out teams without members, which were never added.
    const shown = own.filter((team) => placeOf.has(team))
    for (const team of shown) link(team, id, 'team-link')
    // Membership in a team of another organisation does not count here, so such a person still
    // gets the direct link.
    for (const member of members)
      if (!shown.some((team) => teamsOf.get(member)?.has(team))) link(member, id, 'user-link')
  }
  return graph
}
