/*
 * Checks what a stored file looks like in lists and previews, from its MIME type, name and picture
 * details. Each row merges a partial file with a fixed id and bucket, and compares only the fields
 * it names.
 */
import { expect, test } from 'vitest'
import type { StoredFile } from './file-display'
import { displayFileObj } from './file-display'

const size = (width: number, height: number, format?: string) => ({ width, height, format })

// The limit for large pictures is 1024 px and both sides must exceed it: a BMP of 2000 × 2000
// becomes an icon, while one of 2000 × 800 is shown itself. A large GIF falls back to its
// thumbnail instead.
test.each<[StoredFile, object]>([
  [
    { mime: 'image/jpeg', name: 'knee.jpg' },
    { canPreviewImg: true, isFileIcon: false, srcThumb: 'b/f/thumb' },
  ],
  [
    { mime: 'image/heic', name: 'knee.heic' },
    { canPreview: false, isFileIcon: true, fileType: 'image', srcThumb: 'image' },
  ],
  [
    { mime: 'image/jpeg', name: 'knee.jpg', meta: { format: 'HEIF' } },
    { canPreviewImg: false, isFileIcon: true },
  ],
  [
    { mime: 'application/vnd.ms-excel', name: 'report.xls' },
    { mime: 'document/csv', fileType: 'document', srcThumb: 'document' },
  ],
  [
    { mime: 'application/pdf', name: 'letter' },
    { canPreview: true, fileType: 'pdf', srcThumb: 'pdf' },
  ],
  [
    { mime: 'audio/wav', name: 'note.wav' },
    { canPlayAudio: true, fileType: 'audio' },
  ],
  [{ name: 'letter\u202efdp.exe' }, { name: 'letterfdp.exe' }],
  [{ name: 'notes' }, { fileType: 'blank', fileFormat: '', srcThumb: 'blank' }],
  [
    { mime: 'image/bmp', meta: size(2000, 2000) },
    { isFileIcon: true, srcThumb: 'image' },
  ],
  [
    { mime: 'image/bmp', meta: size(2000, 800) },
    { isFileIcon: false, srcThumb: 'b/f' },
  ],
  [{ mime: 'image/gif', meta: size(200, 200) }, { srcThumb: 'b/f' }],
  [{ mime: 'image/gif', meta: size(2000, 2000) }, { srcThumb: 'b/f/thumb' }],
])('%o', (file, shown) => {
  // The id and bucket give the path "b/f" that every row expects.
  expect(displayFileObj({ file_uid: 'f', bucket: 'b', ...file })).toMatchObject({ src: 'b/f', ...shown })
})
