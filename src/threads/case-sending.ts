import type { ReplyOf } from '@/core/protocol'
import type { CaseForm } from '@/core/protocol/cases'
import type { MainRoot } from '@/core/root'
import type { Stay } from '@/shared/forms/stay'
import type FileUploadInline from '@/shared/files/upload/FileUploadInline.vue'
import { failedUploads } from '@/shared/files/upload/upload-list'
import { withUploader } from '@/shared/files/upload/uploader'
import { useCaseCreation } from './case-creation'
import { sendingItsFiles } from './case-errands'

export type CreatedCase = ReplyOf<'team-create-case'>

/** What holds the files of a form, also when the form has been left. */
type Uploader = InstanceType<typeof FileUploadInline> | null | undefined

/** What has become of the files. */
interface Files {
  missing?: number
  error?: string
}

/** Sends a case, and then its files into its conversation: each once, however often that is tried. */
export function useCaseSending(root: MainRoot) {
  const create = useCaseCreation(root)
  const posted = new Set<string>()

  async function sendFiles({ data }: CreatedCase, uploader: Uploader, step: Stay['step']): Promise<Files> {
    if (!uploader?.files.length) return {}
    const { group_uid } = data![0]!
    const { files, failed } = await step(uploader.upload(group_uid, true))
    const fresh = files.filter(({ file_uid }) => !posted.has(file_uid))
    const media = { files: withUploader(fresh, root.userObj.user_uid) }
    const { error } = fresh.length ? await step(root.sendChatMedia(group_uid, media)) : {}
    if (!error) for (const { file_uid } of fresh) posted.add(file_uid)
    const missing = failed + (error ? fresh.length : 0)
    return { missing, error: error ?? (missing ? failedUploads(missing) : undefined) }
  }

  /** `onSent` hears at once that the case is there: from then on it must never be sent again. */
  function sendCase(
    form: CaseForm,
    uploader: Uploader,
    step: Stay['step'],
    onSent: (reply: CreatedCase) => void,
  ): Promise<CreatedCase & Files> {
    const send = async () => {
      const reply = await step(create(form))
      if (reply.error) return reply
      onSent(reply)
      return { ...reply, ...(await sendFiles(reply, uploader, step)) }
    }
    return uploader?.files.length ? sendingItsFiles.during(root, form, send) : send()
  }

  return { sendCase, sendFiles }
}
