import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { nextTick } from 'vue'
import type { FileQuery } from '@/core/protocol/files'
import { _files } from '@/core/store/files'
import { mount } from '@/shared/test-mount'
import FileManager from './FileManager.vue'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

async function open() {
  const asked: FileQuery[] = []
  const wsApi = async (_: string, { opts }: { opts: FileQuery }) => {
    asked.push(opts)
    return { data: [], total: 50 }
  }
  const members = { wsApi, userObj: { user_uid: 'me' }, isDesktop: true }
  const given = { bucket: 'ward', bucketType: 'chat', readOnly: true }
  const { root, element } = mount(FileManager, given, members, {}, [_files])
  const settle = (ms = 0) => vi.advanceTimersByTimeAsync(ms)
  await settle()

  const press = async (id: string) => {
    element.querySelector<HTMLElement>(`[data-qe-new="${id}"]`)!.click()
    await settle()
  }
  const type = async (text: string) => {
    const field = element.querySelector('input')!
    field.value = text
    field.dispatchEvent(new Event('input'))
    await nextTick()
  }
  return { root, element, asked, settle, press, type }
}

const query = (page: number, name: string | null = null, pinned: true | null = null) => ({
  offset: page * 20,
  limit: 20,
  filters: { pinned, name },
})

test('a new filter loads the first page: a text after a pause, a pin at once', async () => {
  const { asked, settle, press, type } = await open()
  await press('action:next')
  await press('action:next')
  await type('ches')
  await settle(400)
  await type('chest')
  await settle(499)
  expect(asked).toEqual([query(0), query(1), query(2)])
  await settle(1)
  expect(asked.slice(3)).toEqual([query(0, 'chest')])

  await press('action:next')
  await press('choose:true')
  expect(asked.slice(4)).toEqual([query(1, 'chest'), query(0, 'chest', true)])

  await type('')
  await press('action:next')
  await settle(1000)
  expect(asked.slice(6), 'no page of a search that never ran').toEqual([query(0, null, true)])
})

test('files of other users are announced, and shown on the first page', async () => {
  const { root, element, asked, press } = await open()
  await press('action:next')
  const update = () => element.querySelector('[data-qe-new="action:update"]')?.textContent?.trim()
  root['on-new-file']({ bucket: 'ward', user_uid: 'me' })
  await nextTick()
  expect(update()).toBeUndefined()
  root['on-new-file']({ bucket: 'ward', user_uid: 'tom' })
  await nextTick()
  expect(update()).toBe('1 new upload')
  root['on-new-file']({ bucket: 'ward', user_uid: 'tom' })
  await nextTick()
  expect(update()).toBe('2 new uploads')
  await press('action:update')
  expect(asked.at(-1)).toEqual(query(0))
  expect(update()).toBeUndefined()
})
