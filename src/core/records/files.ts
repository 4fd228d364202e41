import { Upsertable } from './upsertable'

/** One page of a file bucket. */
export interface BucketObj {
  bucket: string
  file_uids: string[]
  fetched: boolean
  total: number
  offset: number
  limit: number
  filters: Record<string, unknown>
  pending_updates: number
}

export const BucketObjs = Upsertable<BucketObj, 'bucket'>('bucket', {
  file_uids: [],
  fetched: false,
  total: 0,
  offset: 0,
  limit: 5,
  filters: {},
  pending_updates: 0,
})

export interface FileObj {
  file_uid: string
  bucket: string | null
  user_uid: string | null
  name: string | null
  mime: string | null
  date_added: number | null
  timestamp?: number
  pinned: boolean
  pinned_by: string | null
  meta: Record<string, unknown>
  deleted: boolean
}

export const FileObjs = Upsertable<FileObj, 'file_uid'>('file_uid', {
  bucket: null,
  user_uid: null,
  name: null,
  mime: null,
  date_added: null,
  pinned: false,
  pinned_by: null,
  meta: {},
  deleted: false,
})
