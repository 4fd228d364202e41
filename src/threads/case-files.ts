import type { Root } from '@/core/root'
import type { Stay } from '@/shared/forms/stay'
import type FileUploadInline from '@/shared/files/upload/FileUploadInline.vue'
import { failedUploads } from '@/shared/files/upload/upload-list'
import { withUploader } from '@/shared/files/upload/uploader'

/** What holds the files of a form; nothing where none were asked for. */
export type Uploader = InstanceType<typeof FileUploadInline> | null | undefined

/** Puts the files of a new case into its conversation, each once however often that is tried. */
export function useCaseFiles(root: Root) {
  const posted = new Set<string>()

  /** Gives how many are missing, and why. */
  return async (uploader: Uploader, group_uid: string, step: Stay['step']) => {
    if (!uploader?.files.length) return { missing: 0 }
    const { files, failed } = await step(uploader.upload(group_uid, true))
    const fresh = files.filter(({ file_uid }) => !posted.has(file_uid))
    const media = { files: withUploader(fresh, root.userObj.user_uid) }
    const { error } = fresh.length ? await step(root.sendChatMedia(group_uid, media)) : {}
    if (!error) for (const { file_uid } of fresh) posted.add(file_uid)
    const missing = failed + (error ? fresh.length : 0)
    return { missing, error: error ?? (missing ? failedUploads(missing) : undefined) }
  }
}
