import { watchEffect } from 'vue'
import { afterEach, describe, expect, it, vi } from 'vitest'
import type { FileObj } from '../records/files'
import { _files } from './files'
import { testRoot } from './test-root'

const file = (file_uid: string, date_added: number) => ({ file_uid, date_added, bucket: 'ward' }) as FileObj
const settled = () => new Promise((resolve) => setTimeout(resolve))

const setUp = (answers: Parameters<typeof testRoot>[0]['answers'] = {}) =>
  testRoot({ slices: [_files], answers, members: { userObj: { user_uid: 'amelia', token: 't' } } })

afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

describe('the page of a bucket', () => {
  it('is loaded by the view that reads it, newest first, and counts files that others add', async () => {
    const { root, sentData, push } = setUp({
      'files-list': { data: [file('old', 1), file('new', 2)], total: 7 },
    })
    const query = { offset: 0, limit: 2, filters: {} }
    watchEffect(() => void root.knownFiles('ward', query))
    await settled()
    expect(root.knownFiles('ward', query).map((known) => known.file_uid)).toEqual(['new', 'old'])
    expect(root.bucketFilesCount('ward')).toBe(7)

    push('new-file', { bucket: 'ward', user_uid: 'tom' })
    push('new-file', { bucket: 'ward', user_uid: 'amelia' })
    push('new-file', { bucket: 'elsewhere', user_uid: 'tom' })
    expect(root.bucketPendingUpdates('ward')).toBe(1)
    await root.getFiles('ward', query)
    expect(root.bucketPendingUpdates('ward')).toBe(0)
    expect(sentData('files-list')).toEqual(Array(2).fill({ bucket: 'ward', opts: query }))
  })

  it('shows files that others added while offline after a reconnect', async () => {
    const { root, answers } = setUp({ 'files-list': { data: [file('a', 1)] } })
    await root.getFiles('ward')
    answers['files-list'] = { data: [file('b', 2), file('a', 1)] }
    root.trigger('connected')
    await settled()
    expect(root.knownFiles('ward')).toHaveLength(2)
  })

  it('is asked for again after a refusal on the next connection, not on each render', async () => {
    const { root, sentData, answers } = setUp()
    watchEffect(() => void root.knownFiles('ward'))
    await settled()
    root.knownFiles('ward')
    expect(sentData('files-list')).toHaveLength(1)

    answers['files-list'] = { data: [file('a', 1)] }
    root.trigger('connected')
    await settled()
    expect(root.knownFiles('ward')).toHaveLength(1)
    expect(sentData('files-list')).toHaveLength(2)
  })

  it('shows the answer to the latest request, and nothing after its screen has closed', async () => {
    const answer: ((name: string) => void)[] = []
    const { root } = setUp({
      'files-list': () =>
        new Promise((resolve) => answer.push((name) => resolve({ data: [file(name, 1)], total: 1 }))),
    })
    void root.getFiles('ward', { filters: { name: 'x' } })
    void root.getFiles('ward', { filters: { name: 'xr' } })
    answer[1]!('second')
    await settled()
    answer[0]!('first')
    await settled()
    expect(root.bucketFiles('ward').map((known) => known.file_uid)).toEqual(['second'])

    void root.getFiles('ward')
    root.bucketDisconnect('ward')
    answer[2]!('late')
    await settled()
    expect(root.bucketObjStore).toEqual([])
  })

  it('is loaded again with the latest query', async () => {
    const { root, sentData } = setUp({ 'files-list': { data: [file('a', 1)] }, 'item-pin': {} })
    await root.getFiles('ward')
    const query = { filters: { name: 'x' } }
    void root.getFiles('ward', query)
    await root.filePin('ward', 'a')
    expect(sentData('files-list').at(-1)).toEqual({ bucket: 'ward', opts: query })
  })

  it('is loaded again after a pin only if it was loaded before', async () => {
    const { root, sentData } = setUp({ 'files-list': { data: [] }, 'item-pin': {} })
    await root.filePin('ward', 'a', 5)
    expect(sentData('files-list')).toEqual([])
    await root.getFiles('ward', { offset: 5, limit: 5, filters: { pinned: true } })
    await root.filePin('ward', 'a', 5)
    expect(sentData('files-list')).toEqual(
      Array(2).fill({ bucket: 'ward', opts: { offset: 5, limit: 5, filters: { pinned: true } } }),
    )
  })
})

it.each([
  ['too large', 413, {}, 'File Too Large'],
  ['refused', 400, { error: 'No room left' }, 'No room left'],
  ['refused without a reason', 500, {}, 'Upload Failed, please try again'],
  ['refused with status 200', 200, { error: 'No room left' }, 'No room left'],
  ['answered by something else', 502, '<html>', 'Upload Failed, please try again'],
  ['never heard of', 0, {}, 'Upload Failed, please try again'],
])('an upload that is %s fails', async (_, status, answer, message) => {
  const body = typeof answer === 'string' ? answer : JSON.stringify(answer)
  vi.stubGlobal('fetch', async () => new Response(body, { status }))
  const reply = await setUp().root.uploadFile({ bucket: 'ward', name: 'a.png', dataURI: 'data:,' })
  expect(reply).toEqual({ error: message })
})

it('an upload gives the stored file and loads the open page of its bucket again', async () => {
  const { root, sentData } = setUp({ 'files-list': { data: [] } })
  await root.getFiles('ward')
  const fetched = vi.fn(async () => new Response(JSON.stringify({ data: file('a', 1) })))
  vi.stubGlobal('fetch', fetched)
  const answer = await root.uploadFile({ bucket: 'ward', name: 'a.png', dataURI: 'data:,' })
  expect(answer.data).toEqual(file('a', 1))
  expect(fetched).toHaveBeenCalledWith(
    'http://server.test/api/upload',
    expect.objectContaining({ headers: expect.objectContaining({ 'X-Auth-Token': 't' }) }),
  )
  expect(sentData('files-list')).toHaveLength(2)
})
