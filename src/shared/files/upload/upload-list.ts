import { computed, ref } from 'vue'
import type { FileObj } from '@/core/records/files'
import { useRoot } from '@/core/root'
import { plainFileName } from '@/core/text'
import { forbiddenMime, mimeAliases } from '../preview/file-display'
import type { PickedFile } from './file-picking'
import { getFile } from './file-picking'

/** A picked file to upload, or one that was attached earlier. */
export interface UploadEntry extends PickedFile {
  id: number
  mime: string
  status: 'LOAD' | 'SUCCESS' | 'FAIL' | null
  /** The record of the stored file. */
  uploaded?: FileObj
  /** The file was attached earlier. */
  isKept?: boolean
  error?: string
}

/** Props of the upload dialog. */
export interface UploadProps {
  /** Storage area on the server for the files. */
  bucket: string
  /** Name of the person or thing that the files are for. */
  whose?: string | null
  /** Text above the files. */
  displaytext?: string
  filelimit?: number
  noteDisabled?: boolean
  /** Takes the stored files. If it gives or resolves to false, they stay in the dialog for another try. */
  onUpload?: (result: { files: FileObj[]; note: string | null }) => unknown
}

export type FileSource = 'photos' | 'camera' | 'pdf'

const regexpApplicationMime = /^data:([^/;,]+)\/([^;,]+)/i
const mostInPhoneApp = 4
let lastId = 0

export function detectMime(dataURI: string): string {
  const [, type = 'uknown', subtype = 'unknown'] = regexpApplicationMime.exec(dataURI) ?? []
  const mime = `${type}/${subtype}`
  return mimeAliases[mime] ?? mime
}

export const failedUploads = (count: number): string => `${count} upload${count > 1 ? 's' : ''} failed`

/** The files that the user collects and then uploads together. */
export function useUploadList(filelimit: () => number, files = ref<UploadEntry[]>([])) {
  const root = useRoot()
  const isApp = root.config.buildInfo.appType === 'app'

  const limit = computed(() => Math.min(Math.trunc(filelimit()), isApp ? mostInPhoneApp : Infinity))
  const isFull = computed(() => files.value.length >= limit.value)
  /** Shown after the number of files. */
  const countText = computed(() =>
    limit.value > 1 ? `of ${limit.value} maximum files added` : 'files added',
  )

  let running: AbortController | undefined
  /** Cancels the running uploads and tells the user. */
  function abort() {
    const isCut = files.value.some(({ status }) => status === 'LOAD')
    if (isCut) root.$toaster.warn('Upload cancelled', { keepAlive: true })
    running?.abort()
  }

  const refuse = () => root.$toaster.error('File type not supported')

  /** Number of files that were not added because the list was full. */
  let leftOut = 0
  function tellLeftOut() {
    const files = leftOut > 1 ? `${leftOut} files were` : 'One file was'
    if (leftOut) root.$toaster.warn(`${files} not added: no more than ${limit.value} can go together`)
    leftOut = 0
  }

  function add(file: PickedFile) {
    if (isFull.value) return void leftOut++
    const mime = detectMime(file.dataURI)
    if (forbiddenMime.some((forbidden) => mime.includes(forbidden))) refuse()
    else files.value.push({ ...file, id: ++lastId, mime, status: null })
  }

  async function take(picking: Promise<PickedFile[] | { error: true }>) {
    try {
      const picked = await picking
      if (Array.isArray(picked)) picked.forEach(add)
      else refuse()
    } catch (failure) {
      if ((failure as Error).message !== 'INVALID_FILE') throw failure
      root.$toaster.error('File too large or invalid. Please choose a different file.')
    }
    tellLeftOut()
  }

  const pick = (source: FileSource = 'photos') =>
    take(getFile({ source, multi: limit.value > 1, limit: limit.value }, { deviceFile: isApp }))

  /** Adds dropped or pasted files up to the limit. */
  async function addFiles(given: File[]) {
    for (const file of given) {
      if (isFull.value) leftOut++
      else await take(getFile(file))
    }
    tellLeftOut()
  }

  async function send(file: UploadEntry, bucket: string, signal: AbortSignal) {
    const { name, dataURI, byteSize, mime } = file
    file.status = 'LOAD'
    const { data, error } = await root.uploadFile(
      { bucket, name, dataURI, byteSize, mime, status: 'LOAD' },
      signal,
    )
    Object.assign(file, { uploaded: data, error, status: error ? 'FAIL' : 'SUCCESS' })
  }

  /** Uploads the files that are not stored yet. */
  async function upload(bucket: string) {
    const { signal } = (running = new AbortController())
    const waiting = files.value.filter(({ status }) => status !== 'SUCCESS')
    await Promise.all(waiting.map((file) => send(file, bucket, signal)))
  }

  /** Puts the files that were attached earlier before the picked ones. */
  function keep(records: FileObj[]) {
    const kept = records.map((uploaded): UploadEntry => {
      const { name, mime } = uploaded
      const file = { name: plainFileName(name ?? ''), mime: mime ?? '', dataURI: '', byteSize: 0 }
      return { ...file, id: ++lastId, status: 'SUCCESS', isKept: true, uploaded }
    })
    const isNew = ({ isKept, uploaded }: UploadEntry) =>
      !isKept && !(uploaded && records.some(({ file_uid }) => file_uid === uploaded.file_uid))
    files.value = [...kept, ...files.value.filter(isNew)]
  }

  return { files, limit, isFull, countText, keep, pick, addFiles, upload, abort }
}
