import type { FileObj } from '@/core/records/files'
import { plainFileName } from '@/core/text'

/** A file as the server describes it, alone or attached to something. */
export type StoredFile = Partial<FileObj> & { note?: string | null }

/** What lists, previews and thumbnails need to show a file. */
export interface DisplayFile {
  mime: string
  meta: { width: number; height: number; format?: string; [other: string]: unknown }
  note: string
  fileType: FileType
  fileFormat: string
  canPreview: boolean
  canPreviewImg: boolean
  canPlayAudio: boolean
  /** The file is shown as the icon of its type. */
  isFileIcon: boolean
  /** Path of the file on the server. */
  src?: string
  /** Path of the thumbnail, or the file type whose icon is shown instead. */
  srcThumb?: string
}

export type FileType = keyof typeof fileTypes | 'blank'

/** Extensions and formats of each file type; the first match counts. */
export const fileTypes = {
  document: 'doc docx xls xlsx ppt pptx odp odt ods rtf epub abw csv'.split(' '),
  pdf: ['pdf'],
  zip: 'zip rar gz bz bz2 tar 7z'.split(' '),
  audio: [],
  video: ['m3u8'],
  image: 'bmp heic heif tif tiff jpg png'.split(' '),
} satisfies Record<string, string[]>

export const mimeAliases: Record<string, string> = {
  'application/vnd.ms-excel': 'document/csv',
  'application/vnd.android.package-archive': 'application/apk',
}

/** Types that users cannot upload. */
export const forbiddenMime = [
  'application/octet-stream',
  'application/zip',
  'application/gzip',
  'application/x-bzip',
  'application/x-bzip2',
  'application/x-csh',
  'application/x-compress',
  'application/x-zip-compressed',
  'application/x-7z-compressed',
  'application/x-gzip',
  'application/x-rpm',
  'application/vnd.rar',
  'application/java-archive',
  'application/vnd.microsoft.portable-executable',
  'application/vnd.ms-outlook',
  'magnus-internal/cgi',
]

const byPrefix: [prefix: string, type: FileType][] = [
  ['audio/', 'audio'],
  ['video/', 'video'],
  ['text/', 'document'],
]

export function getFileType(file: {
  mime?: string | null
  name?: string | null
  fileFormat?: string
}): FileType {
  const alias = mimeAliases[file.mime ?? '']
  const mime = alias ?? file.mime ?? ''
  const format = alias ? alias.split('/')[1] : file.fileFormat
  const extension = file.name?.split('.').at(-1)?.toLowerCase()

  const known = byPrefix.find(([prefix]) => mime.startsWith(prefix))
  if (known) return known[1]
  const types = Object.entries(fileTypes) as [FileType, string[]][]
  const isNamed = (words: string[]) => words.some((word) => word === extension || word === format)
  return types.find(([, words]) => isNamed(words))?.[0] ?? 'blank'
}

/** GIF and BMP pictures larger than this in both directions (px) are not loaded in full for lists. */
const largeSide = 1024

export function displayFileObj<F extends StoredFile>(
  file: F,
  options: { bucket?: string } = {},
): F & DisplayFile {
  const mime = mimeAliases[file.mime ?? ''] ?? file.mime ?? ''
  const meta: DisplayFile['meta'] = { width: 138, height: 138, ...file.meta }
  const fileFormat = meta.format || mime.split('/')[1] || ''
  const fileType = getFileType({ mime, name: file.name, fileFormat })
  const canPreviewImg = /^image\/(?!.*(tiff|heic))/.test(mime) && !/heif/i.test(meta.format ?? '')

  const bucket = options.bucket || file.bucket
  const src = bucket ? `${bucket}/${file.file_uid}` : undefined
  const isLarge = meta.width > largeSide && meta.height > largeSide
  const isLargeBmp = fileFormat === 'bmp' && isLarge

  let srcThumb = src && `${src}/thumb`
  if (!canPreviewImg || ['tiff', 'heif'].includes(fileFormat)) srcThumb = fileType
  if (isLargeBmp) srcThumb = 'image'
  // The thumbnail of a GIF is not animated, so the file itself is shown unless it is large.
  else if (['gif', 'bmp'].includes(fileFormat) && !isLarge) srcThumb = src

  return {
    ...file,
    ...(file.name && { name: plainFileName(file.name) }),
    ...(bucket && { bucket, src }),
    mime,
    meta,
    note: file.note || (meta.note as string | undefined) || '',
    fileType,
    fileFormat,
    canPreviewImg,
    canPreview: canPreviewImg || mime === 'application/pdf',
    canPlayAudio: mime === 'audio/wav',
    isFileIcon: !canPreviewImg || isLargeBmp,
    srcThumb,
  }
}
