import { expect, test, vi } from 'vitest'
import { Prompt } from '../../dialogs/prompt'
import { modals } from '../../store/modals'
import { mount, unguarded } from '../../test-mount'
import FileUpload from './FileUpload.vue'
// Loads the lazy dialog before the tests.
import './UploadDialog.vue'

/** Mounts the upload dialog. The server refuses the files in `refused`; `onUpload` can refuse all. */
function setUp({ appType = 'web' } = {}) {
  const refused = new Set<string>()
  const sent: string[] = []
  const toasts: string[] = []
  const onUpload = vi.fn<(result: object) => unknown>()
  const onClose = vi.fn()
  const uploadFile = async ({ name, mime }: { name: string; mime: string }) => {
    sent.push(name)
    await new Promise((resolve) => setTimeout(resolve))
    if (refused.has(name)) return { error: 'No' }
    return { data: { file_uid: name, mime } }
  }
  const services = {
    beforeCreate(this: object) {
      const toast = (text: string) => toasts.push(text)
      Object.assign(this, {
        config: { buildInfo: { appType } },
        $router: unguarded,
        $prompt: Prompt,
        $toaster: { error: toast, warn: toast },
      })
    },
  }
  const given = { bucket: 'ward', onUpload, onClose }
  mount(FileUpload, given, { uploadFile, supportsDeviceCamera: false }, undefined, [services, modals])

  const dialog = () => document.querySelector('dialog:not(.--modal-clone)')
  const tiles = () => [...(dialog()?.querySelectorAll('.upload-tile') ?? [])]
  return {
    refused,
    sent,
    toasts,
    onUpload,
    onClose,
    dialog,
    async drop(...names: string[]) {
      const before = tiles().length
      const files = names.map((name) => {
        const type = { zip: 'application/zip', xls: 'application/vnd.ms-excel' }[name.split('.')[1]!]
        return new File([name], name, { type: type ?? 'application/pdf' })
      })
      const event = Object.assign(new Event('drop'), { dataTransfer: { files } })
      document.querySelector('#filedropper')!.dispatchEvent(event)
      const known = names.filter((name) => !name.endsWith('.zip'))
      const limit = appType === 'app' ? 4 : 8
      await vi.waitFor(() => expect(tiles()).toHaveLength(Math.min(before + known.length, limit)))
    },
    async press(label: string) {
      const button = () =>
        [...dialog()!.querySelectorAll('button')].find((known) => known.textContent?.trim() === label)
      // The button shows the result of the last upload for a second.
      await vi.waitFor(() => expect(button()?.disabled).toBe(false), 2000)
      button()!.click()
    },
  }
}

const files = (...names: string[]) => names.map((name) => expect.objectContaining({ file_uid: name }))

test('after a failure the files wait for a retry or "Send Anyway", and none is uploaded twice', async () => {
  const { refused, sent, onUpload, dialog, drop, press } = setUp()
  refused.add('b.pdf')
  await drop('a.pdf', 'b.pdf', 'c.pdf')
  await vi.waitFor(() => expect(dialog()!.textContent).toContain('3 of 8 maximum files added'))
  await press('Upload')
  await vi.waitFor(() => expect(dialog()!.textContent).toContain('1 failed'))
  expect(onUpload).not.toHaveBeenCalled()

  refused.clear()
  // The conversation refuses the files: they stay in the dialog and are not uploaded again.
  onUpload.mockResolvedValueOnce(false)
  await press('Upload')
  await vi.waitFor(() => expect(onUpload).toHaveBeenCalledOnce())
  await press('Upload')
  await vi.waitFor(() => expect(dialog()).toBeNull())
  expect(sent).toEqual(['a.pdf', 'b.pdf', 'c.pdf', 'b.pdf'])
  expect(onUpload).toHaveBeenLastCalledWith({ files: files('a.pdf', 'b.pdf', 'c.pdf'), note: null })

  refused.add('b.pdf')
  await drop('a.pdf', 'b.pdf')
  await press('Upload')
  await press('Send Anyway')
  await vi.waitFor(() => expect(dialog()).toBeNull())
  expect(onUpload).toHaveBeenLastCalledWith({ files: files('a.pdf'), note: null })
})

test('files added during an upload wait for the next one, and a cancelled upload is not sent', async () => {
  const { sent, toasts, onUpload, onClose, dialog, drop, press } = setUp()
  await drop('a.pdf')
  let take = (_isTaken: boolean) => {}
  onUpload.mockReturnValueOnce(new Promise<boolean>((resolve) => (take = resolve)))
  await press('Upload')
  await vi.waitFor(() => expect(onUpload).toHaveBeenCalledOnce())
  await drop('b.pdf')
  take(true)
  await vi.waitFor(() => expect(dialog()!.textContent).not.toContain('a.pdf'))
  expect(sent).toEqual(['a.pdf'])

  await press('Upload')
  document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
  const giveUp = () => document.querySelector<HTMLElement>('[data-action="no"]')!
  await vi.waitFor(() => giveUp().click())
  await vi.waitFor(() => expect(dialog()).toBeNull())
  await new Promise((resolve) => setTimeout(resolve, 10))
  expect(onUpload).toHaveBeenCalledOnce()
  expect(onClose).toHaveBeenCalledOnce()
  expect(toasts).toEqual(['Upload cancelled'])
})

test('closing the dialog while files are sent asks nothing, and gives back a refused note', async () => {
  const { toasts, onUpload, dialog, drop, press } = setUp()
  await drop('a.pdf')
  const note = dialog()!.querySelector('textarea')!
  note.value = 'K 6.8'
  note.dispatchEvent(new Event('input'))
  let take = (_isTaken: boolean) => {}
  onUpload.mockReturnValueOnce(new Promise<boolean>((resolve) => (take = resolve)))
  await press('Upload')
  await vi.waitFor(() => expect(onUpload).toHaveBeenCalledOnce())
  document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape' }))
  await vi.waitFor(() => expect(dialog()).toBeNull())
  take(false)
  await vi.waitFor(() => expect(toasts).toEqual(['Your note was not sent: “K 6.8”']))
})

test('takes known types only, and no more than the limit of a phone', async () => {
  const { toasts, onUpload, drop, press } = setUp({ appType: 'app' })
  await drop('a.zip', 'b.xls', 'c.pdf', 'd.pdf', 'e.pdf', 'f.pdf')
  const leftOut = 'One file was not added: no more than 4 can go together'
  expect(toasts).toEqual(['File type not supported', leftOut])
  await press('Upload')
  await vi.waitFor(() => expect(onUpload).toHaveBeenCalled())
  const [{ files: stored }] = onUpload.mock.calls[0] as [{ files: { file_uid: string; mime: string }[] }]
  expect(stored.map(({ file_uid }) => file_uid)).toEqual(['b.xls', 'c.pdf', 'd.pdf', 'e.pdf'])
  expect(stored[0]!.mime).toBe('document/csv')
})
