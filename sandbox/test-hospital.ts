import type { Requests } from '../src/core/protocol'
import { createWorld } from './create-world'
import { allHandlers } from './handlers'
import { personUid } from './account/people'

/**
 * Creates the server's data and handlers for unit tests, without a server. People are named by first name.
 */
export function testHospital() {
  const pushes: { to: string[]; event: string; data: unknown }[] = []
  const world = createWorld({
    push: (to, event, data) => void pushes.push({ to: [...to], event, data: structuredClone(data) }),
    endSessions: () => {},
    now: () => Date.now(),
    tell: () => {},
  })
  const handlers = allHandlers(world)
  return {
    world,
    ask: <N extends keyof Requests>(person: string, name: N, data: Requests[N]['data']) =>
      (handlers[name] as (data: unknown, me: object) => Requests[N]['reply'])(data, {
        uid: personUid(person),
        token: '',
      }),
    /** Gives the data of this person's pushes, oldest first. */
    told: (person: string, event: string) =>
      pushes
        .filter((push) => push.event === event && push.to.includes(personUid(person)))
        .map(({ data }) => data),
  }
}
