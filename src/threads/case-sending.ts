import { latestTime, once } from '@/core/once'
import type { ReplyOf } from '@/core/protocol'
import type { CaseForm } from '@/core/protocol/cases'
import type { MainRoot, Root } from '@/core/root'
import { isLostReply } from '@/core/socket/messages'
import type { CaseThread } from '@/core/store/chat-lists'
import { hasSameWords, processHtmlTags } from '@/core/text'
import type FileUploadInline from '@/shared/files/upload/FileUploadInline.vue'
import { failedUploads } from '@/shared/files/upload/upload-list'
import { withUploader } from '@/shared/files/upload/uploader'
import type { Stay } from '@/shared/forms/stay'
import { answerFor, ownCasesSince } from './own-cases'

export type CreatedCase = ReplyOf<'team-create-case'>

/** The component that holds the files of a form, even after the user has left the form. */
type Uploader = InstanceType<typeof FileUploadInline> | null | undefined

/** Result of the upload. */
interface Files {
  missing?: number
  error?: string
}

/**
 * A case as it is sent, with data that identifies its files, because phones give every photo the same name.
 */
type Sent = CaseForm & { files: string[] }

interface Made {
  thread: CaseThread
  hasFiles: boolean
}

/** Uids of teams and users. */
const recipientsOf = ({ team_uids = [], user_uids = [], user_uid }: CaseForm): string[] =>
  [...team_uids, ...user_uids, user_uid ?? []].flat()

/**
 * Whether the form created this thread. One recipient is enough, because colleagues may have reassigned it.
 */
const isMadeOf =
  (form: CaseForm) =>
  ({ cases }: CaseThread): boolean =>
    (cases[0]!.patient_uid || null) === (form.patient_uid || null) &&
    hasSameWords(cases[0]!.subject, form.subject) &&
    hasSameWords(cases[0]!.message, form.message) &&
    recipientsOf(form).some((uid) =>
      cases.some(({ team_uid, individual_uid }) => uid === team_uid || uid === individual_uid),
    )

async function hasFiles(root: Root, { group_uid }: CaseThread) {
  const { data, error } = await root.wsApi('chat-history', { group_uid })
  const isOwn = ({ user_uid }: { user_uid: string | null }) => user_uid === root.userObj.user_uid
  return { error, isThere: data?.some((message) => isOwn(message) && message.body.attachedMedia?.length) }
}

export const sendingCase = once<Sent, number, Made>({
  kind: 'case',
  mark: latestTime,
  async find(root, form, since) {
    const { data, error } = await ownCasesSince(root, since)
    const thread = data?.find(isMadeOf(form))
    if (!thread || !form.files.length) return { error, made: thread && { thread, hasFiles: true } }
    const files = await hasFiles(root, thread)
    return { error: files.error, made: { thread, hasFiles: !!files.isThere } }
  },
  missing(_, { subject }, made) {
    const name = `Your case <b>${processHtmlTags(subject ?? '')}</b>`
    if (!made) return `${name} was not sent.`
    return made.hasFiles ? undefined : `${name} was sent without its files.`
  },
  pathOf: ({ thread }) => `/cases/${thread.group_uid}`,
})

/** Sends a case, and then its files into its conversation. */
export function useCaseSending(root: MainRoot) {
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

  /** `onSent` is called as soon as the case exists: from then on it must never be sent again. */
  function sendCase(
    form: CaseForm,
    uploader: Uploader,
    step: Stay['step'],
    onSent: (reply: CreatedCase) => void,
  ): Promise<CreatedCase & Files> {
    const files =
      uploader?.files.map(({ name, byteSize, dataURI }) => [name, byteSize, dataURI.slice(-40)].join()) ?? []
    return sendingCase.send(root, { ...form, files }, async (made) => {
      // Files are sent after the case, so a found case with files is an earlier one, perhaps about another
      // patient.
      const isIt = made && !(files.length && made.hasFiles)
      const reply = await step(isIt ? Promise.resolve(answerFor(made.thread)) : root.teamCreateCase(form))
      if (reply.error) return reply
      if (!reply.data?.[0]?.case_id) return { error: 'Ooops... unable to create case, please try later.' }
      onSent(reply)
      const rest = await sendFiles(reply, uploader, step)
      // The case exists: a lost reply about its files must not count as a lost case.
      return { ...reply, ...rest, ...(isLostReply(rest) && { error: failedUploads(rest.missing!) }) }
    })
  }

  return { sendCase, sendFiles }
}
