import { nextTick, reactive, ref } from 'vue'
import { expect, test } from 'vitest'
import type { Page } from '@/core/paged-list'
import { lostReply } from '@/core/socket/messages'
import { mount } from '@/shared/test-mount'
import type { ListSource } from './endless-list'
import { useEndlessList } from './endless-list'

interface Row {
  key: string
  /** The newest has the highest number. */
  time: number
  isTaken?: boolean
}

/** Rows "a" (the newest), "b", … */
const rowsTo = (last: string): Row[] =>
  Array.from({ length: last.charCodeAt(0) - 96 }, (_, at) => ({
    key: String.fromCharCode(97 + at),
    time: 100 - at,
  }))

/** A screen with the list of what is free, of which the server gives three rows a page. It cannot search. */
async function setUp(server: Row[], more: Partial<ListSource<Row, Row>> = {}, known: Row[] = []) {
  const store = reactive(known)
  const filter = reactive({ textFind: '', selectFilter: null as { slug: string } | null })
  const asked: string[] = []
  const world = { isDown: false }
  const isFree = ({ isTaken }: Row) => !isTaken

  const put = (row: Row) => {
    const stored = store.find(({ key }) => key === row.key)
    if (stored) Object.assign(stored, row)
    else store.push({ ...row })
  }
  const page = (from: number): Page<Row> => {
    if (world.isDown) return { keys: [], hasMore: false, lastLoaded: {}, error: 'Refused' }
    const free = server.filter(isFree)
    const rows = free.slice(from, from + 3)
    rows.forEach(put)
    const keys = rows.map(({ key }) => key)
    return { keys, hasMore: from + 3 < free.length, lastLoaded: rows.at(-1) ?? {} }
  }
  const source: ListSource<Row, Row> = {
    records: () =>
      store.filter((row) => isFree(row) && row.key.includes(filter.textFind)).sort((a, b) => b.time - a.time),
    keyOf: ({ key }) => key,
    filter: () => filter,
    async load({ olderThan, offset }) {
      asked.push(more.isNumbered ? `${offset}` : (olderThan?.key ?? 'start'))
      const next = server.filter(isFree).findIndex(({ key }) => key === olderThan?.key) + 1
      return page(more.isNumbered ? offset : next)
    },
    refetch(keys) {
      asked.push(`again ${keys.join('')}`)
      server.filter(({ key }) => keys.includes(key)).forEach(put)
    },
    ...more,
  }
  let list!: ReturnType<typeof useEndlessList<Row, Row>>
  const screen = {
    setup() {
      list = useEndlessList(source)
      return () => null
    },
  }
  const { root } = mount(screen, {}, { wsConnected: true })
  const settle = () => new Promise((resolve) => setTimeout(resolve))
  const shown = () => list.rows.map(({ key }) => key).join('')
  await settle()
  return { world, filter, asked, put, list, root, settle, shown }
}

test('pages come as far as they are wanted, and on while the filter lets no row pass', async () => {
  const { list, filter, asked, shown, settle } = await setUp(rowsTo('k'))
  expect([shown(), list.end]).toEqual(['abc', 'more'])
  list.want(5)
  await settle()
  expect(shown()).toBe('abcdef')

  filter.textFind = 'k'
  filter.selectFilter = { slug: 'other' }
  await settle()
  expect([shown(), list.end]).toEqual(['k', 'done'])
  expect(asked).toEqual(['start', 'c', 'start', 'c', 'f', 'i'])

  filter.textFind = 'z'
  filter.selectFilter = null
  await nextTick()
  expect(list.end).toBe('loading')
  await settle()
  expect(list.end).toBe('empty')
})

test('when the beginning is refused after a lost connection, another try begins there again', async () => {
  const server = rowsTo('f')
  const { world, list, root, asked, shown, settle } = await setUp(server)
  list.want(5)
  await settle()
  world.isDown = true
  server.unshift({ key: 'new', time: 101 })
  root.trigger('connected')
  await settle()
  expect([shown(), list.end, list.isStale]).toEqual(['abcdef', 'failed', true])
  world.isDown = false
  list.reload()
  await settle()
  expect([shown(), list.isStale]).toEqual(['newabcdef', false])
  expect(asked).toEqual(['start', 'c', 'start', 'start', 'b'])
})

test('an answer that was lost with the line is asked for again, without a word of failure', async () => {
  const answers = [lostReply(), {}].map((reply) => ({ keys: [], hasMore: false, lastLoaded: {}, ...reply }))
  const { list } = await setUp([], { load: async () => answers.shift()! })
  expect([list.end, answers]).toEqual(['empty', []])
})

test('what a colleague took while the connection was lost is free no more, also far down', async () => {
  const server = rowsTo('h')
  const { list, root, asked, shown, settle } = await setUp(server, { isGapless: true })
  list.want(7)
  await settle()
  server[4]!.isTaken = true
  asked.length = 0
  root.trigger('connected')
  // What is shown stays until the new pages have come as far.
  await nextTick()
  expect(shown()).toBe('abcdefgh')
  await settle()
  expect(shown()).toBe('abcdfgh')
  expect(asked).toEqual(['start', 'c', 'again e', 'g'])
})

test('single records from further down stay out until the pages have come there', async () => {
  const server = rowsTo('h')
  const { list, put, shown, settle } = await setUp(server, { isGapless: true }, [{ ...server[6]! }])
  expect(shown()).toBe('abc')
  put({ key: 'new', time: 101 })
  expect(shown()).toBe('newabc')
  list.want(5)
  await settle()
  expect(shown()).toBe('newabcdef')
  list.want(8)
  await settle()
  expect(shown()).toBe('newabcdefgh')
})

test('rows stay as they are until they have come in their new order', async () => {
  const order = ref('newest')
  const server = rowsTo('e')
  const { world, put, list, shown, settle } = await setUp(server, {
    order: () => order.value,
    isGapless: true,
  })
  expect(shown()).toBe('abc')
  server.forEach((row, at) => (row.time = at))
  server.slice(0, 3).forEach(put)
  server.reverse()
  order.value = 'oldest'
  await nextTick()
  expect([shown(), list.end]).toEqual(['abc', 'loading'])
  await settle()
  expect(shown()).toBe('edc')

  world.isDown = true
  order.value = 'newest'
  await settle()
  expect([shown(), list.isStale]).toEqual(['', true])
})

test('a list that is paged by number skips nothing when rows above were taken', async () => {
  const server = rowsTo('i')
  const { put, list, asked, shown, settle } = await setUp(server, { isNumbered: true })
  server[1]!.isTaken = true
  put(server[1]!)
  list.want(4)
  await settle()
  expect([shown(), asked]).toEqual(['acdef', ['0', '2', '1']])
  // Nobody has told yet that these are gone, and most of what was loaded is.
  for (const at of [0, 2, 3]) server[at]!.isTaken = true
  list.want(7)
  await settle()
  expect(shown()).toBe('acdefghi')
})
