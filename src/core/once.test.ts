import { beforeEach, expect, test, vi } from 'vitest'
import { endWriting, hasUntold, once } from './once'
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

/** A server that makes cards, and a user who answers when one has been made already. */
function setUp() {
  const server = { cards: [] as Card[], loses: undefined as 'request' | 'reply' | undefined, refuses: false }
  const user = { answer: 'no' as 'yes' | 'no' | 'escape' }
  const asked: string[] = []
  const told: string[] = []
  const opened: string[] = []
  const root = {
    wsReady: () => true,
    $prompt: {
      yesNo(_: string, text: string, { yesText, noText }: { yesText: string; noText: string }) {
        asked.push(`${text} [${noText}] [${yesText}]`)
        const handle = {
          answer: Promise.resolve(user.answer === 'yes'),
          no: (another: () => void) => (user.answer === 'no' && another(), handle),
        }
        return handle
      },
    },
    $router: { push: (path: string) => opened.push(path) },
    $toaster: { error: (text: string) => told.push(text), CLOSE_ACTION: {} },
  } as unknown as Root
  const making = once<Card, number, { card: Card; at: number }>({
    kind: 'card',
    mark: () => server.cards.length,
    async find(_, { name }, since) {
      const at = server.cards.findIndex((card, index) => index >= since && card.name === name)
      return at < 0 ? {} : { made: { card: server.cards[at]!, at } }
    },
    names: (_, { card, at }, { name }) => ({ there: card.name, path: `/cards/${at}`, wanted: name }),
    missing: (_, { name }, made) => (made ? undefined : `${name} was not created`),
  })
  const create = (card: Card, writing = 'draft') =>
    making.send(root, writing, card, async (made): Promise<{ at?: number; error?: string }> => {
      if (made) return { at: made.at }
      if (server.refuses) return { error: 'Refused' }
      if (server.loses !== 'request') server.cards.push(card)
      return server.loses ? lostReply() : { at: server.cards.length - 1 }
    })
  const tellOfLeft = () => making.tellOfLeft(root)
  return { root, server, user, asked, told, opened, create, tellOfLeft }
}

const karl = { name: 'Karl' }
const ingrid = { name: 'Ingrid' }

test.each(['request', 'reply'] as const)('is made once although the %s was lost', async (loses) => {
  const { server, asked, create } = setUp()
  server.loses = loses
  expect(await create(karl)).toEqual(lostReply())
  server.loses = undefined
  expect(await create(karl)).toEqual({ at: 0 })
  // What comes after an answer is another one.
  expect(await create(karl)).toEqual({ at: 1 })
  expect([server.cards, asked]).toEqual([[karl, karl], []])
})

test.each([
  ['no', ingrid, '[Create Ingrid] [Open Karl]', [karl, ingrid], []],
  ['yes', ingrid, '[Create Ingrid] [Open Karl]', [karl], ['/cards/0']],
  ['escape', ingrid, '[Create Ingrid] [Open Karl]', [karl], []],
  [
    'no',
    { ...karl, allergy: 'Penicillin' },
    '[Create Another] [Open It]',
    [karl, { ...karl, allergy: 'Penicillin' }],
    [],
  ],
] as const)(
  'what was changed since is another one only if its writer says so: %s, %o',
  async (answer, changed, buttons, cards, pages) => {
    const { server, user, asked, opened, create } = setUp()
    server.loses = 'reply'
    await create(karl)
    server.loses = undefined
    user.answer = answer
    const reply = await create(changed)
    expect(asked).toEqual([`<b>Karl</b> has been created already. ${buttons}`])
    expect([server.cards, opened]).toEqual([cards, pages])
    expect(!!reply.error).toBe(answer !== 'no')
    // Whoever has made none is asked again.
    await create(changed)
    expect(asked).toHaveLength(answer === 'no' ? 1 : 2)
  },
)

test('nobody is asked about a form that was sent or begun anew, or about something else', async () => {
  const { server, asked, create } = setUp()
  server.loses = 'reply'
  await create(karl)
  await create(karl, 'another draft')
  server.loses = undefined
  endWriting('draft')
  await create(ingrid)
  expect([server.cards, asked]).toEqual([[karl, karl, ingrid], []])
})

test('without a draft, a press much later means another one', async () => {
  vi.useFakeTimers()
  const { server, create } = setUp()
  server.loses = 'reply'
  for (const [writing, hasDraft] of [
    ['copy', false],
    ['draft', true],
  ] as const) {
    if (hasDraft) persist.user.obfuscation.setItem(writing, karl)
    await create(karl, writing)
    vi.advanceTimersByTime(3_600_000)
    await create(karl, writing)
  }
  expect(server.cards).toHaveLength(3)
  vi.useRealTimers()
})

test('whoever left before something had gone hears of it once, also when the form was begun anew', async () => {
  const page = setUp()
  const never = () => new Promise<never>(() => {})
  const making = once<Card, null, true>({ kind: 'card', mark: () => null, find: never, missing: () => '' })
  for (const name of ['Karl', 'Ingrid', 'Otto'])
    void making.send({ wsReady: () => true } as unknown as Root, name, { name }, never)
  endWriting('Ingrid')
  page.server.cards.push({ name: 'Otto' })
  expect(hasUntold()).toBe(true)
  for (let times = 0; times < 2; times++) expect(await page.tellOfLeft()).toBe(true)
  expect([page.told, hasUntold()]).toEqual([['Karl was not created', 'Ingrid was not created'], false])
  // The form still holds the words: they are made, and a refusal ends the matter.
  await page.create({ name: 'Karl' }, 'Karl')
  page.server.refuses = true
  await page.create({ name: 'Ingrid' }, 'Ingrid')
  expect([page.asked, hasUntold()]).toEqual([[], false])
})

test('whoever is signed out as the answer is lost hears of it when they come back', async () => {
  const { root, server, told, create, tellOfLeft } = setUp()
  server.loses = 'request'
  await create(karl)
  await wait()
  nextUser(root)
  await tellOfLeft()
  expect(told).toEqual(['Karl was not created'])
})
