import { afterEach, expect, test, vi } from 'vitest'
import type { PhoneFiles } from '@/core/phone-shell'
import { getFile } from './file-picking'
import { ToasterAPI } from '../../frame/notifications/toaster'

afterEach(() => {
  ToasterAPI.customClear(true)
  window.phoneShell = undefined
})

const file = (name: string, content = 'abc') => new File([content], name, { type: 'text/plain' })
const holder = (...files: File[]) => ({ files }) as unknown as HTMLInputElement

test('chosen files keep their order, and an empty one rejects them all', async () => {
  const picked = await getFile(holder(file('a.txt', 'a'.repeat(1e6)), file('b.txt')))
  expect(picked.map(({ name, byteSize }) => [name, byteSize])).toEqual([
    ['a.txt', 1e6],
    ['b.txt', 3],
  ])
  expect(picked[1]!.dataURI).toBe('data:text/plain;base64,YWJj')
  await expect(getFile(holder(file('a.txt'), file('empty.txt', '')))).rejects.toThrow('INVALID_FILE')
})

test("the browser's dialog gives the chosen files", async () => {
  const opened = vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(() => {})
  const picking = getFile({ multi: true }, { deviceFile: true })
  await vi.waitFor(() => expect(opened).toHaveBeenCalled())
  const chooser = document.querySelector<HTMLInputElement>('input[type="file"]')!
  expect(chooser.multiple).toBe(true)
  Object.defineProperty(chooser, 'files', { configurable: true, value: [file('a.txt')] })
  chooser.dispatchEvent(new Event('change'))
  expect(await picking).toMatchObject([{ name: 'a.txt' }])
})

function phone(files: Partial<PhoneFiles>) {
  const shell = { permissions: async () => ({ camera: 'granted', photos: 'prompt' }), ...files }
  window.phoneShell = { files: shell } as unknown as typeof window.phoneShell
}

test('a phone gives only documents of a supported type and size', async () => {
  const document = (name: string, mime: string, size = 1000) => ({ name, mime, size, path: name })
  phone({
    chooseDocument: async () => [
      document('letter.pdf', 'application/pdf'),
      document('atlas.pdf', 'application/pdf', 21 * 1024 * 1024),
      document('tool.exe', 'application/octet-stream'),
    ],
    read: async () => 'YWJj',
  })
  expect(await getFile({ source: 'pdf' }, { deviceFile: true })).toMatchObject([
    { name: 'letter.pdf', dataURI: 'data:application/pdf;base64,YWJj' },
  ])
  const toasts = [...window.document.querySelectorAll('.toast')].map((toast) => toast.textContent)
  expect(toasts).toEqual(['File size too large', 'File type not supported'])
})

test('a phone gives its pictures once they are allowed', async () => {
  const choosePhotos = vi.fn(async () => ['data:image/jpeg;base64,YWJj'])
  phone({ requestPermission: async () => 'limited', choosePhotos })
  const picked = await getFile({ source: 'photos', multi: true }, { deviceFile: true })
  expect(picked).toMatchObject([{ name: 'mobile_file_upload.jpg' }])
  expect(choosePhotos).toHaveBeenCalledWith(4)
})
