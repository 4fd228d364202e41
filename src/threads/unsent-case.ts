import { stayAt } from '@/core/per-root'
import { insist } from '@/core/persevere'
import type { CaseForm } from '@/core/protocol/cases'
import type { MainRoot } from '@/core/root'
import { nextSendKey } from '@/core/send-key'
import { latestTime } from '@/core/send-once'
import { patience } from '@/core/socket/messages'
import { UnsentMessages } from '@/core/store/unsent'
import { processHtmlTags } from '@/core/text'
import { wait } from '@/core/wait'
import { isAbout } from './case-likeness'
import { ownCasesSince } from './own-cases'

/**
 * Somebody sends a case and puts the phone away, and the page ends before the line is back, or before the files are
 * there. Nothing else would tell them: what a page leaves here when it ends, the next one looks after.
 */
const cases = new UnsentMessages<CaseForm>('case')
const casesWithFiles = new UnsentMessages<CaseForm>('case-files')
const uid = 'new'

/** For so long another tab may still wait to send a case, and the server take to make it (ms). */
const sendTime = patience + 10_000
/** The same for files. */
const uploadTime = 15 * 60_000

const keepDuring =
  (kept: typeof cases) =>
  async <R>(root: MainRoot, form: CaseForm, send: () => Promise<R>): Promise<R> => {
    const isHere = stayAt(root)
    const key = nextSendKey()
    kept.keep(uid, key, form, latestTime(root))
    const reply = await send()
    // Whoever had to go meanwhile hears of it when they come back.
    if (isHere()) kept.forget(uid, key)
    return reply
  }

export const whileUnsent = keepDuring(cases)
export const whileWithoutFiles = keepDuring(casesWithFiles)

type Left = ReturnType<typeof cases.all>[0]

/** `findOut` asks the server what has become of the case; nothing is told when that is an empty text. */
async function tell(
  root: MainRoot,
  kept: typeof cases,
  { key, message }: Left,
  time: number,
  findOut: () => Promise<string | undefined>,
): Promise<void> {
  const isHere = stayAt(root)
  const isLeft = () => isHere() && kept.all().some((one) => one.key === key)
  await wait(key + time - Date.now())
  if (!isLeft()) return
  await insist(async () => {
    const fate = await findOut()
    if (fate === undefined || !isLeft()) return fate !== undefined
    kept.forget(uid, key)
    const text = `Your case <b>${processHtmlTags(message.subject ?? '')}</b> ${fate}.`
    if (fate) root.$toaster.error(text, { duration: null, keepAlive: true })
    return true
  }, isLeft)
}

export function tellOfUnsentCases(root: MainRoot): void {
  const find = async ({ message, after = 0 }: Left) => {
    const { data, error } = await ownCasesSince(root, after)
    return { error, sent: data?.find(isAbout(message)) }
  }
  for (const left of cases.all())
    void tell(root, cases, left, sendTime, async () => {
      const { error, sent } = await find(left)
      return error ? undefined : sent ? '' : 'was not sent'
    })
  for (const left of casesWithFiles.all())
    void tell(root, casesWithFiles, left, uploadTime, async () => {
      const { error, sent } = await find(left)
      if (error || !sent) return error ? undefined : ''
      const { data } = await root.wsApi('chat-history', { group_uid: sent.group_uid })
      const isThere = data?.some(
        ({ user_uid, body }) => user_uid === root.userObj.user_uid && body.attachedMedia?.length,
      )
      return data && (isThere ? '' : 'was sent without its files')
    })
}
