import { beforeEach, expect, test } from 'vitest'
import { hasUntold, once } from './once'
import { nextUser } from './per-root'
import { persist } from './persist'
import type { Root } from './root'
import { lostReply } from './socket/messages'
import { wait } from './wait'

interface Card {
  name: string
  allergy?: string
}

beforeEach(() => {
  localStorage.clear()
  persist.user = 'amelia'
})

const karl = { name: 'Karl' }
const ingrid = { name: 'Ingrid' }

/** A server that creates cards. */
function setUp() {
  const server = { cards: [] as Card[], loses: undefined as 'request' | 'reply' | undefined }
  const told: string[] = []
  const root = {
    $toaster: { error: (text: string) => told.push(text), CLOSE_ACTION: {} },
  } as unknown as Root
  const making = once<Card, number, number>({
    kind: 'card',
    mark: () => server.cards.length,
    async find(_, { name, allergy }, since) {
      const isIt = (card: Card, at: number) => at >= since && card.name === name && card.allergy === allergy
      const at = server.cards.findIndex(isIt)
      return at < 0 ? {} : { made: at }
    },
    missing: (_, { name }, made) => (made === undefined ? `${name} was not created` : undefined),
  })
  const create = (card: Card) =>
    making.send(root, card, async (made): Promise<{ at?: number; error?: string }> => {
      if (made !== undefined) return { at: made }
      if (server.loses !== 'request') server.cards.push(card)
      return server.loses ? lostReply() : { at: server.cards.length - 1 }
    })
  /** The page closes before the server has answered. */
  const leave = (card: Card) => void making.send(root, card, () => new Promise<never>(() => {}))
  return { root, server, told, create, leave, tellOfLeft: () => making.tellOfLeft(root) }
}

test.each(['request', 'reply'] as const)('a card is created once although the %s was lost', async (loses) => {
  const { server, create } = setUp()
  server.loses = loses
  expect(await create(karl)).toEqual(lostReply())
  server.loses = undefined
  expect(await create(karl)).toEqual({ at: 0 })
  // After an answer, the same form creates another card.
  expect(await create(karl)).toEqual({ at: 1 })
})

test('a changed form creates another card', async () => {
  const { server, create } = setUp()
  server.loses = 'reply'
  await create(karl)
  server.loses = undefined
  await create({ ...karl, allergy: 'Penicillin' })
  expect(server.cards).toEqual([karl, { ...karl, allergy: 'Penicillin' }])
})

test('a user whose page closed before a card was created is told once, and can send it again', async () => {
  const { server, told, create, leave, tellOfLeft } = setUp()
  leave(karl)
  leave(ingrid)
  server.cards.push(ingrid)
  expect(hasUntold()).toBe(true)
  for (let times = 0; times < 2; times++) expect(await tellOfLeft()).toBe(true)
  expect([told, hasUntold()]).toEqual([['Karl was not created'], false])
  await create(karl)
  await create(ingrid)
  expect(server.cards).toEqual([ingrid, karl])
})

test('a user who is signed out when the answer is lost is told at the next sign-in', async () => {
  const { root, server, told, create, tellOfLeft } = setUp()
  server.loses = 'request'
  await create(karl)
  await wait()
  nextUser(root)
  await tellOfLeft()
  expect(told).toEqual(['Karl was not created'])
})
