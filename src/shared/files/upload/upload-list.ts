import { computed, ref } from 'vue'
import type { FileObj } from '@/core/records/files'
import { useRoot } from '@/core/root'
import { plainFileName } from '@/core/text'
import { forbiddenMime, mimeAliases } from '../preview/file-display'
import type { PickedFile } from './file-picking'
import { getFile } from './file-picking'

/** A picked file on its way into a bucket, or one that the server has had before. */
export interface UploadEntry extends PickedFile {
  id: number
  mime: string
  status: 'LOAD' | 'SUCCESS' | 'FAIL' | null
  /** The file as the server keeps it. */
  uploaded?: FileObj
  /** It was there before anything was picked. */
  isKept?: boolean
  error?: string
}

/** Where files go that are uploaded in a dialog. */
export interface UploadProps {
  /** Receives the files. */
  bucket: string
  /** Whom or what the files are for, by name. */
  whose?: string | null
  /** Stands above the files. */
  displaytext?: string
  filelimit?: number
  noteDisabled?: boolean
  /** Takes the stored files. It is awaited: when it gives false, they stay here for another try. */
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

/** What is said of files that did not arrive. */
export const failedUploads = (count: number): string => `${count} upload${count > 1 ? 's' : ''} failed`

/** The files that somebody gathers and then uploads together. */
export function useUploadList(filelimit: () => number, files = ref<UploadEntry[]>([])) {
  const root = useRoot()
  const isApp = root.config.buildInfo.appType === 'app'

  const limit = computed(() => Math.min(Math.trunc(filelimit()), isApp ? mostInPhoneApp : Infinity))
  const isFull = computed(() => files.value.length >= limit.value)
  /** Follows the number of files. */
  const countText = computed(() =>
    limit.value > 1 ? `of ${limit.value} maximum files added` : 'files added',
  )

  let running: AbortController | undefined
  /** Nobody may believe that a file has arrived whose upload was broken off. */
  function abort() {
    const isCut = files.value.some(({ status }) => status === 'LOAD')
    if (isCut) root.$toaster.warn('Upload cancelled', { keepAlive: true })
    running?.abort()
  }

  const refuse = () => root.$toaster.error('File type not supported')

  /** Nobody may believe that everything goes that they have chosen. */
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

  /** Takes what was dropped or pasted, as far as there is room for it. */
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

  /** Uploads what is not stored yet. */
  async function upload(bucket: string) {
    const { signal } = (running = new AbortController())
    const waiting = files.value.filter(({ status }) => status !== 'SUCCESS')
    await Promise.all(waiting.map((file) => send(file, bucket, signal)))
  }

  /** Lists files that the server has already before those that were picked. */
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
