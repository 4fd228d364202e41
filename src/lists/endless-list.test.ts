/*
 * Exercises `useEndlessList` against a fake server that hands out an array three rows at a time.
 * `setUp` keeps two copies of the rows: the plain `server` array, which a test changes to play
 * what others do, and the reactive `store`, which stands for what the client knows and changes
 * through `put`. The default `load` and `refetch` note each request in `asked`, so that a test can
 * check the cursors as well as the rows. Most tests change something, await `settle` and then
 * compare `shown()` with the expected keys.
 */
import { nextTick, reactive, ref } from 'vue'
import { expect, test } from 'vitest'
import type { Page } from '@/core/paged-list'
import { lostReply } from '@/core/socket/messages'
import { mount } from '@/shared/test-mount'
import type { ListSource } from './endless-list'
import { useEndlessList } from './endless-list'

interface Row {
  key: string
  /** Rows are sorted by this, highest first. */
  time: number
  isTaken?: boolean
}

/** Gives the rows from "a", which is the newest, to `last`. */
const rowsTo = (last: string): Row[] =>
  Array.from({ length: last.charCodeAt(0) - 96 }, (_, at) => ({
    key: String.fromCharCode(97 + at),
    time: 100 - at,
  }))

/**
 * Mounts a list of the rows that are not taken. The server gives three rows a page and ignores the search
 * text.
 */
async function setUp(server: Row[], more: Partial<ListSource<Row, Row>> = {}, known: Row[] = []) {
  const store = reactive(known)
  const filter = reactive({ textFind: '', selectFilter: null as { slug: string } | null })
  const asked: string[] = []
  const world = { isDown: false }
  const isFree = ({ isTaken }: Row) => !isTaken

  const put = (row: Row) => {
    // A new row is stored as a copy. A test can therefore change a row of `server` without the
    // client noticing until the next `put`.
    const stored = store.find(({ key }) => key === row.key)
    if (stored) Object.assign(stored, row)
    else store.push({ ...row })
  }
  const page = (from: number): Page<Row> => {
    if (world.isDown) return { keys: [], hasMore: false, lastLoaded: {}, error: 'Refused' }
    const free = server.filter(isFree)
    const rows = free.slice(from, from + 3)
    // The rows must be in the store before the page returns, because the list takes its rows from
    // `records` and uses the keys of the page only to tell how far it reaches.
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
      // Without a cursor `findIndex` gives -1, so the page starts at 0; after "c" it starts at 3.
      const next = server.filter(isFree).findIndex(({ key }) => key === olderThan?.key) + 1
      return page(more.isNumbered ? offset : next)
    },
    refetch(keys) {
      asked.push(`again ${keys.join('')}`)
      // Searches the taken rows too, so that `put` copies `isTaken` and `records` then drops the
      // row.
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
  // A timer fires only after the pending promise callbacks, which is enough for several pages in a
  // row, but not for the typing pause.
  const settle = () => new Promise((resolve) => setTimeout(resolve))
  const shown = () => list.rows.map(({ key }) => key).join('')
  await settle()
  return { world, filter, asked, put, list, root, settle, shown }
}

test('loads as many pages as wanted, and more while the filter matches no row', async () => {
  const { list, filter, asked, shown, settle } = await setUp(rowsTo('k'))
  expect([shown(), list.end]).toEqual(['abc', 'more'])
  list.want(5)
  await settle()
  expect(shown()).toBe('abcdef')

  filter.textFind = 'k'
  // The slug has to change along with the text. A change of the text alone would wait for the
  // typing pause, which `settle` does not outlast.
  filter.selectFilter = { slug: 'other' }
  await settle()
  expect([shown(), list.end]).toEqual(['k', 'done'])
  // No loaded row matches until "k" arrives with the fourth page, so the list goes on by itself
  // from "c", "f" and "i".
  expect(asked).toEqual(['start', 'c', 'start', 'c', 'f', 'i'])

  filter.textFind = 'z'
  filter.selectFilter = null
  await nextTick()
  expect(list.end).toBe('loading')
  await settle()
  expect(list.end).toBe('empty')
})

test('loads the beginning again after it was refused on a new connection', async () => {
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
  // The third request is the refused one. The repeated one gives "new", "a" and "b", so the next
  // page starts after "b", not "c".
  expect(asked).toEqual(['start', 'c', 'start', 'start', 'b'])
})

test('repeats a request whose answer was lost, without showing an error', async () => {
  const answers = [lostReply(), {}].map((reply) => ({ keys: [], hasMore: false, lastLoaded: {}, ...reply }))
  const { list } = await setUp([], { load: async () => answers.shift()! })
  // The empty array shows that both answers were used: the lost one and that of the repeated
  // request.
  expect([list.end, answers]).toEqual(['empty', []])
})

test('removes a row that a colleague took while the connection was lost, also far down', async () => {
  const server = rowsTo('h')
  const { list, root, asked, shown, settle } = await setUp(server, { isGapless: true })
  list.want(7)
  await settle()
  server[4]!.isTaken = true
  asked.length = 0
  root.trigger('connected')
  // The old rows stay until as many new ones have loaded.
  await nextTick()
  expect(shown()).toBe('abcdefgh')
  await settle()
  expect(shown()).toBe('abcdfgh')
  // The second page gives "d", "f" and "g", which reaches past "e" without naming it, so "e" is
  // fetched again. Once it is gone, six rows are reached instead of the wanted seven, and the page
  // after "g" follows.
  expect(asked).toEqual(['start', 'c', 'again e', 'g'])
})

test('hides a known record from further down until the pages reach it', async () => {
  const server = rowsTo('h')
  const { list, put, shown, settle } = await setUp(server, { isGapless: true }, [{ ...server[6]! }])
  expect(shown()).toBe('abc')
  // Only the store gets this row, as with a push. It shows at once because it sorts above "c", the
  // last row reached, while "g" stays hidden below it.
  put({ key: 'new', time: 101 })
  expect(shown()).toBe('newabc')
  list.want(5)
  await settle()
  expect(shown()).toBe('newabcdef')
  list.want(8)
  await settle()
  expect(shown()).toBe('newabcdefgh')
})

test('keeps the rows until the new order has loaded', async () => {
  const order = ref('newest')
  const server = rowsTo('e')
  const { world, put, list, shown, settle } = await setUp(server, {
    order: () => order.value,
    isGapless: true,
  })
  expect(shown()).toBe('abc')
  server.forEach((row, at) => (row.time = at))
  // The store now sorts these as "cba", yet the list must keep "abc" until the server answers.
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
  // A new order forgets which rows were reached, so after a refusal a gapless list has none left
  // to show.
  expect([shown(), list.isStale]).toEqual(['', true])
})

test('skips no row of a numbered list when rows above were taken', async () => {
  const server = rowsTo('i')
  const { put, list, asked, shown, settle } = await setUp(server, { isNumbered: true })
  server[1]!.isTaken = true
  put(server[1]!)
  list.want(4)
  await settle()
  // Offset 2 now begins with "d", which does not overlap with "abc", so the page is asked for
  // again from offset 1, where "c" does. The "f" is shown because the first attempt had already
  // stored it.
  expect([shown(), asked]).toEqual(['acdef', ['0', '2', '1']])
  // The client does not know that these are taken, and they are most of the loaded rows.
  for (const at of [0, 2, 3]) server[at]!.isTaken = true
  // The loaded rows end at offset 4, so the list tries 3, then 2, then 0, where nothing can be
  // missing above.
  list.want(7)
  await settle()
  expect(shown()).toBe('acdefghi')
})
