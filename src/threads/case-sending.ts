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

/** What holds the files of a form, also when the form has been left. */
type Uploader = InstanceType<typeof FileUploadInline> | null | undefined

/** What has become of the files. */
interface Files {
  missing?: number
  error?: string
}

/** A case as it is sent, with what tells its files from others: phones call every photo the same. */
type Sent = CaseForm & { files: string[] }

interface Made {
  thread: CaseThread
  hasFiles: boolean
}

/** Teams and people. */
const recipientsOf = ({ team_uids = [], user_uids = [], user_uid }: CaseForm): string[] =>
  [...team_uids, ...user_uids, user_uid ?? []].flat()

/** Somebody may have taken the case from one of its recipients, or given it to others. */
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

  /** `onSent` hears at once that the case is there: from then on it must never be sent again. */
  function sendCase(
    form: CaseForm,
    uploader: Uploader,
    step: Stay['step'],
    onSent: (reply: CreatedCase) => void,
  ): Promise<CreatedCase & Files> {
    const files =
      uploader?.files.map(({ name, byteSize, dataURI }) => [name, byteSize, dataURI.slice(-40)].join()) ?? []
    return sendingCase.send(root, { ...form, files }, async (made) => {
      // Files go only after the answer: a case that has some was made by another try, perhaps about another patient.
      const isIt = made && !(files.length && made.hasFiles)
      const reply = await step(isIt ? Promise.resolve(answerFor(made.thread)) : root.teamCreateCase(form))
      // Whoever has left the form meanwhile must know what this is about.
      if (isLostReply(reply)) return reply
      if (!reply.error && !reply.data?.[0]?.case_id)
        return { error: 'Ooops... unable to create case, please try later.' }
      if (reply.error) return reply
      onSent(reply)
      const rest = await sendFiles(reply, uploader, step)
      // The case has its answer: the next one with the same words is another.
      return { ...reply, ...rest, ...(isLostReply(rest) && { error: failedUploads(rest.missing!) }) }
    })
  }

  return { sendCase, sendFiles }
}
