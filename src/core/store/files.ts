import { toRaw } from 'vue'
import { jsonHeaders } from '../http'
import { insist } from '../persevere'
import type { Envelope, PushHandlers } from '../protocol'
import type { FilePushes, FileQuery } from '../protocol/files'
import type { BucketObj, FileObj } from '../records/files'
import { BucketObjs, FileObjs } from '../records/files'
import { isSame } from '../plain'
import type { Root } from '../root'
import { rootMixin } from '../root-mixin'

/** A picked file on its way into a bucket. */
export interface FileToUpload {
  bucket: string
  name: string
  /** The content as a data URL. */
  dataURI: string
  mime?: string
  [other: string]: unknown
}

/** The shared files of conversations and teams, whose uid names their bucket. */
export interface FilesStore extends PushHandlers<FilePushes> {
  /** The page that a file screen shows of each bucket. */
  bucketObjStore: BucketObj[]
  filesObjStore: FileObj[]

  bucketData(bucket: string): BucketObj
  bucketFilesCount(bucket: string): number
  /** How many files others have added since the page was loaded. */
  bucketPendingUpdates(bucket: string): number
  fileData(fileUid: string): FileObj | undefined
  /** The files of the loaded page, newest first. */
  bucketFiles(bucket: string): FileObj[]
  /** The loaded page at once. Loads it if it is missing, or if the first page is wanted instead. */
  knownFiles(bucket: string, query?: FileQuery): FileObj[]
  getFiles(bucket: string, query?: FileQuery): Promise<void>
  uploadFile(file: FileToUpload, signal?: AbortSignal): Promise<Envelope<FileObj>>
  filePin(bucket: string, fileUid: string, msgId?: number): Promise<Envelope>
  fileUnpin(bucket: string, fileUid: string): Promise<Envelope>
  /** Forgets the page when its screen closes. */
  bucketDisconnect(bucket: string): void
  _filesRefresh(bucket: string): void
}

interface PageRequest {
  query: FileQuery
  refused?: boolean
}

/** The latest request for each page. A late answer to an earlier one must not replace the page. */
const lastRequests = new WeakMap<BucketObj, PageRequest>()

const pageOf = (root: Root, bucket: string) => BucketObjs(root.bucketObjStore).get(bucket)

const lastRequest = (page: BucketObj | undefined) => page && lastRequests.get(toRaw(page))

const isLatest = (root: Root, bucket: string, request: PageRequest) =>
  lastRequest(pageOf(root, bucket)) === request

/** Loads a page. Gives false after a refusal, unless a later request has replaced this one. */
async function loadPage(root: Root, bucket: string, request: PageRequest): Promise<boolean> {
  const { data, total = 0 } = await root.wsApi('files-list', { bucket, opts: request.query })
  if (data) FileObjs(root.filesObjStore).upsert(data, 'COMPARE')
  if (!isLatest(root, bucket, request)) return true

  const pages = BucketObjs(root.bucketObjStore)
  request.refused = !data
  if (!data) {
    pages.upsert({ bucket, file_uids: [], fetched: false }, 'COMPARE')
    return false
  }
  const { offset = 0, limit = 5, filters = {} } = request.query
  const file_uids = data.map((file) => file.file_uid)
  pages.upsert(
    { bucket, file_uids, fetched: true, total, offset, limit, filters, pending_updates: 0 },
    'COMPARE',
  )
  return true
}

const pinOf = (context_id: string, item_id: string) => ({ context_id, item_id, item_type: 'file' as const })

const uploadFailed = 'Upload Failed, please try again'
export const fileTooLarge = 'File Too Large'

export const _files = rootMixin<FilesStore>()({
  ofUser: () => ({ bucketObjStore: [], filesObjStore: [] }),

  created() {
    this.when(this, 'connected', () => {
      // The server does not tell which files others added while the connection was away.
      for (const { bucket } of this.bucketObjStore) this._filesRefresh(bucket)
    })
  },

  methods: {
    bucketData(bucket) {
      return BucketObjs(this.bucketObjStore).get(bucket, true)
    },

    bucketFilesCount(bucket) {
      return this.bucketData(bucket).total
    },

    bucketPendingUpdates(bucket) {
      return this.bucketData(bucket).pending_updates
    },

    fileData(fileUid) {
      return FileObjs(this.filesObjStore).get(fileUid)
    },

    bucketFiles(bucket) {
      return this.bucketData(bucket)
        .file_uids.map((uid) => this.fileData(uid))
        .filter((file) => file !== undefined)
        .sort((a, b) => (b.date_added ?? 0) - (a.date_added ?? 0))
    },

    knownFiles(bucket, query = {}) {
      const page = this.bucketData(bucket)
      const isMissing = !page.fetched || (query.offset === 0 && page.offset !== 0)
      // Every render reads this: a query that is running or was refused is not sent again.
      if (isMissing && !isSame(lastRequest(page)?.query, query)) void this.getFiles(bucket, query)
      return this.bucketFiles(bucket)
    },

    async getFiles(bucket, query = {}) {
      const request: PageRequest = { query }
      lastRequests.set(toRaw(this.bucketData(bucket)), request)
      await insist(
        () => loadPage(this, bucket, request),
        () => isLatest(this, bucket, request),
      )
    },

    async uploadFile(file, signal) {
      try {
        const response = await fetch(`${this.config.apiHost}/api/upload`, {
          method: 'POST',
          headers: { ...jsonHeaders, 'X-Auth-Token': this.userObj.token ?? '' },
          body: JSON.stringify(file),
          signal,
        })
        if (response.status === 413) return { error: fileTooLarge }
        const answer = (await response.json()) as Envelope<FileObj>
        if (!response.ok || answer.error || !answer.data) return { error: answer.error || uploadFailed }
        if (answer.data.bucket) this._filesRefresh(answer.data.bucket)
        return answer
      } catch {
        return { error: uploadFailed }
      }
    },

    async filePin(bucket, fileUid, msgId) {
      const reply = await this.wsApi('item-pin', { ...pinOf(bucket, fileUid), msg_id: msgId })
      this._filesRefresh(bucket)
      return reply
    },

    async fileUnpin(bucket, fileUid) {
      const reply = await this.wsApi('item-unpin', pinOf(bucket, fileUid))
      this._filesRefresh(bucket)
      return reply
    },

    bucketDisconnect(bucket) {
      BucketObjs(this.bucketObjStore).remove(bucket)
    },

    _filesRefresh(bucket) {
      const page = pageOf(this, bucket)
      // The latest request may be for another page than the loaded one.
      const request = lastRequest(page)
      if (page?.fetched || request?.refused) void this.getFiles(bucket, request?.query)
    },

    'on-new-file'({ bucket, user_uid }) {
      if (user_uid === this.userObj.user_uid) return
      const page = pageOf(this, bucket)
      if (page?.fetched) page.pending_updates++
    },
  },
})
