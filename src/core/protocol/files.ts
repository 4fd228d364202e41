import type { FileObj } from '../records/files'
import type { Request } from './envelope'

/** Which part of a bucket's files is asked for. */
export interface FileQuery {
  offset?: number
  limit?: number
  filters?: { pinned?: boolean | null; name?: string | null; [other: string]: unknown }
}

export interface FileRequests {
  'files-list': Request<{ bucket: string; opts: FileQuery }, FileObj[]>
}

export interface FilePushes {
  'new-file': { bucket: string; user_uid: string }
}
