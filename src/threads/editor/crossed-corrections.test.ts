import { defineComponent, h, nextTick, provide, reactive } from 'vue'
import { expect, test, vi } from 'vitest'
import { mount } from '@/shared/test-mount'
import { threadToolsKey } from '../tools/message-actions'
import { useCrossedCorrections } from './crossed-corrections'

/** Corrects "50 mg" to "5 mg", and gives what its writer is told once the server has these versions. */
async function correct(versions: string[], known = ['50 mg']) {
  const body = (message: string) => ({ body: { message } })
  const message = reactive({ ...body('50 mg'), history: [] as object[] })
  const warn = vi.fn()
  const Editor = defineComponent(() => {
    useCrossedCorrections()({ msg_id: 1, text: '5 mg', known })
    return () => null
  })
  const Thread = defineComponent(() => {
    provide(threadToolsKey, { thread: { known: () => message } } as never)
    return () => h(Editor)
  })
  mount(Thread, {}, { $toaster: { warn } })
  Object.assign(message, body(versions.at(-1)!), { history: versions.slice(0, -1).map(body) })
  await nextTick()
  return warn.mock.calls.map(([text]) => /“(.*)”/.exec(text)![1])
}

test.each([
  ['is told of a newer text that it has replaced', ['50 mg', '500 mg', '5 mg'], undefined, ['500 mg']],
  [
    'is told of it also when a file was taken since',
    ['50 mg', '500 mg', '5 mg', '5 mg'],
    undefined,
    ['500 mg'],
  ],
  ['hears nothing of a file that was taken', ['50 mg', '5 mg', '5 mg'], undefined, []],
  [
    'hears nothing when an older version said the same',
    ['1 g', '5 mg', '50 mg'],
    ['1 g', '5 mg', '50 mg'],
    [],
  ],
  ['hears nothing of a newer text that stands', ['50 mg', '5 mg', '500 mg'], undefined, []],
])('whoever corrects a message %s', async (_, versions, known, told) => {
  expect(await correct(versions, known)).toEqual(told)
})
