import { expect, test } from 'vitest'
import { lineFiles, messageStrings } from './media-files'

test.each([
  ['Uploaded 2 files', '', 'Uploaded 2 files'],
  ['New zone change | Uploaded 2 files', 'New zone change', 'Uploaded 2 files'],
  ['Uploaded twice by mistake | Uploaded 1 file', 'Uploaded twice by mistake', 'Uploaded 1 file'],
  ['a | Uploaded b | Uploaded c', 'a | Uploaded b | Uploaded c', ''],
  ['Corrected', 'Corrected', ''],
  ['Uploaded the wrong film', 'Uploaded the wrong film', ''],
])('the text "%s" has the note "%s" and the summary "%s"', (message, note, summary) => {
  expect(messageStrings({ message })).toEqual({ note, summary })
})

test('only the author can remove a file, and only where messages can be changed', () => {
  const attachedMedia = [
    { file_uid: 'film', bucket: 'ward', mime: 'image/jpeg' },
    { file_uid: 'gone', deleted: true },
  ]
  const entry = { msg_id: 7, timestamp: 1, attachedMedia }
  const mayDelete = (author: string, edit = false) =>
    lineFiles({ ...entry, ttDisabled: { edit } }, author, 'amelia').map((file) => [file.src, file.canDelete])
  expect(mayDelete('amelia')).toEqual([['ward/film', true]])
  expect(mayDelete('tom')).toEqual([['ward/film', false]])
  expect(mayDelete('amelia', true)).toEqual([['ward/film', false]])
})
