import type { DisplayFile } from './file-display'

/** A file of the gallery. */
export interface PreviewFile extends DisplayFile {
  file_uid: string
  name?: string | null
  /** Who uploaded it, as message text. */
  uploader?: string
  /** What is shown is not the whole file. */
  noPreviewThumb?: boolean
}

const isViewable = ({ mime }: PreviewFile) => mime.includes('image/') || mime === 'application/pdf'

/** What the gallery leafs through. A file that is opened alone is always among it, if only to be downloaded. */
export const viewableFiles = <F extends PreviewFile>(files: F[]): F[] =>
  files.length === 1 ? files : files.filter(isViewable)

/** "docx" says more than the official name of that format. */
export const formatName = ({ fileFormat, name }: Pick<PreviewFile, 'fileFormat' | 'name'>): string =>
  (fileFormat.startsWith('vnd.') && name?.split('.').at(-1)) || fileFormat
