import type { FileObj } from '@/core/records/files'
import type { PreviewFile } from '../preview/preview-file'

/** Names who uploaded a file, as message text. */
export const uploaderText = (user_uid?: string | null): string => `{user_uid:${user_uid}}`

/** Gives the uid of the uploader from that text. */
export const uploaderOf = ({ uploader, meta }: Pick<PreviewFile, 'uploader' | 'meta'>): string | undefined =>
  String(uploader ?? meta.uploader ?? '').replace(/^\{user_uid:|\}$/g, '') || undefined

/** Adds the uploader for the preview, unless the file already has another one. */
export const withUploader = (files: FileObj[], user_uid?: string): FileObj[] =>
  files.map((file) =>
    file.meta && !file.meta.uploader
      ? { ...file, meta: { ...file.meta, uploader: uploaderText(user_uid) } }
      : file,
  )
