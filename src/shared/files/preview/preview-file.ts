import type { DisplayFile } from './file-display'

/** A file of the gallery. */
export interface PreviewFile extends DisplayFile {
  file_uid: string
  name?: string | null
  /** Who uploaded it, as message text. */
  uploader?: string
  /** The preview is not the whole file. */
  noPreviewThumb?: boolean
}

const isViewable = ({ mime }: PreviewFile) => mime.includes('image/') || mime === 'application/pdf'

/**
 * Gives the files that the gallery shows. A single file is always included, so that the user can at least
 * download it.
 */
export const viewableFiles = <F extends PreviewFile>(files: F[]): F[] =>
  files.length === 1 ? files : files.filter(isViewable)

/** Gives the extension ("docx") instead of the long official names that begin with "vnd.". */
export const formatName = ({ fileFormat, name }: Pick<PreviewFile, 'fileFormat' | 'name'>): string =>
  (fileFormat.startsWith('vnd.') && name?.split('.').at(-1)) || fileFormat
