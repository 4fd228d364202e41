import { h, ref } from 'vue'
import { expect, test } from 'vitest'
import { persist } from '@/core/persist'
import type { FileObj } from '@/core/records/files'
import { mount } from '../../test-mount'
import FileUploadInline from './FileUploadInline.vue'
import { forgetFiles } from './kept-files'

const stored = (name: string) => ({ file_uid: name, name, mime: 'application/pdf' }) as FileObj

/** Mounts a form with one earlier attachment; the server refuses the files in `refused`. */
function setUp(goesOn = false, draftKey?: string) {
  const refused = new Set<string>()
  const sent: string[] = []
  const limits: boolean[] = []
  const uploadFile = async ({ name }: { name: string }, signal: AbortSignal) => {
    sent.push(name)
    await new Promise((resolve) => setTimeout(resolve))
    return refused.has(name) || signal.aborted ? { error: 'No' } : { data: stored(name) }
  }
  const area = ref<InstanceType<typeof FileUploadInline>>()
  const form = () =>
    h(FileUploadInline, {
      ref: area,
      filelimit: 3,
      goesOn,
      draftKey,
      preSetFiles: [stored('before.pdf')],
      onAtLimit: (isFull) => limits.push(isFull),
    })
  const $toaster = { error: () => {}, warn: () => {} }
  const { app } = mount({ setup: () => form }, {}, { uploadFile, $toaster })
  const add = (...names: string[]) =>
    area.value!.addFiles(names.map((name) => new File([name], name, { type: 'application/pdf' })))
  return { app, refused, sent, limits, area: area.value!, add }
}

const names = (files: FileObj[]) => files.map(({ name }) => name)

test('a form gets all its attachments, and a retry uploads only the missing ones', async () => {
  const { refused, sent, limits, area, add } = setUp()
  await add('gas.pdf', 'ecg.pdf', 'too many.pdf')
  refused.add('ecg.pdf')
  const result = await area.upload('ward')
  expect(result).toMatchObject({ error: 'Failed Uploads', failed: 1, succeeded: 1, preExisting: 1 })

  const anyway = await area.upload('ward', true)
  expect([anyway.error, names(anyway.files)]).toEqual([undefined, ['before.pdf', 'gas.pdf']])
  refused.clear()
  expect(names((await area.upload('ward')).files)).toEqual(['before.pdf', 'gas.pdf', 'ecg.pdf'])
  expect(sent).toEqual(['gas.pdf', 'ecg.pdf', 'ecg.pdf', 'ecg.pdf'])

  area.remove('all')
  await Promise.resolve()
  expect(limits).toEqual([true, false])
})

test('a form that was reset meanwhile is not sent without its attachments', async () => {
  const { area, add } = setUp()
  await add('gas.pdf')
  const uploading = area.upload('ward', true)
  area.reset()
  expect((await uploading).error).toBe('Upload cancelled')
})

test.each([
  ['ends', false, ['Upload cancelled', ['before.pdf']]],
  ['goes on where the form has been sent already', true, [undefined, ['before.pdf', 'gas.pdf']]],
])('an upload whose form is left %s', async (_, goesOn, expected) => {
  const { app, area, add } = setUp(goesOn)
  await add('gas.pdf')
  const uploading = area.upload('ward', true)
  app.unmount()
  const { error, files } = await uploading
  expect([error, names(files)]).toEqual(expected)
})

test('the files of a draft are kept when the user leaves the form, until the draft is sent', async () => {
  persist.user = 'amelia'
  const { app, add } = setUp(true, 'caseDraft')
  await add('gas.pdf')
  app.unmount()
  const shown = () => setUp(true, 'caseDraft').area.files.map(({ name }) => name)
  expect(shown()).toEqual(['before.pdf', 'gas.pdf'])
  forgetFiles('caseDraft')
  expect(shown()).toEqual(['before.pdf'])
})
