import type { FileObj } from '@/core/records/files'
import type { Root } from '@/core/root'

type StoredFile = Pick<FileObj, 'file_uid'> & Partial<FileObj> & { src?: string }

/** Saves a stored file under its own name. */
export async function downloadFile(root: Root, { src, name }: StoredFile): Promise<void> {
  try {
    const link = document.createElement('a')
    link.href = await root.authFetch(src!)
    link.download = name ?? ''
    link.click()
    setTimeout(() => URL.revokeObjectURL(link.href), 60_000)
  } catch (failure) {
    root.$toaster.response(failure)
  }
}

/** Pins a file for all users who share it, or unpins it. */
export async function togglePin(root: Root, file: StoredFile, msgId?: number): Promise<void> {
  const { bucket, file_uid, pinned } = file
  root.succeeded(await (pinned ? root.fileUnpin(bucket!, file_uid) : root.filePin(bucket!, file_uid, msgId)))
}
