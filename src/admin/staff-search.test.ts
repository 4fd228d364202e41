import { expect, test, vi } from 'vitest'
import type { Envelope } from '@/core/protocol'
import { mount } from '@/shared/test-mount'
import type { StaffSearch } from './staff-search'
import { useStaffSearch } from './staff-search'

interface Row {
  uid: string
  approved: boolean
}

test("changes use the server's current row, not the one shown by an earlier search", async () => {
  vi.useFakeTimers()
  const server: { rows: Row[]; error?: string } = { rows: [{ uid: 'hillside', approved: false }] }
  const find = async (): Promise<Envelope<Row[]>> =>
    server.error ? { error: server.error } : { data: structuredClone(server.rows) }
  let search!: StaffSearch<Row>
  const setup = () => ((search = useStaffSearch(find)), () => null)
  const { root } = mount({ setup }, {}, { succeeded: ({ error }: Envelope) => !error })
  search.write({ searchText: 'hill' })
  await vi.runAllTimersAsync()
  expect(search.rows).toEqual(server.rows)

  server.rows[0]!.approved = true
  expect(await search.renewed(({ uid }) => uid === 'hillside')).toEqual(server.rows[0])

  // The change is made, but its answer is lost.
  await search.change(async () => {
    server.rows[0]!.approved = false
    return { error: 'lost' }
  })
  await vi.runAllTimersAsync()
  expect(search.rows).toEqual(server.rows)

  server.error = 'Not now'
  expect(await search.renewed(() => true)).toBeUndefined()
  delete server.error
  root.trigger('connected')
  await vi.runAllTimersAsync()
  expect(search.rows).toEqual(server.rows)
})
