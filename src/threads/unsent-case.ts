import { stayAt } from '@/core/per-root'
import { insist } from '@/core/persevere'
import type { CaseForm } from '@/core/protocol/cases'
import type { MainRoot } from '@/core/root'
import { nextSendKey } from '@/core/send-key'
import { patience } from '@/core/socket/messages'
import { UnsentMessages } from '@/core/store/unsent'
import { processHtmlTags } from '@/core/text'
import { wait } from '@/core/wait'
import { isAbout } from './case-likeness'
import { latestTime, ownCasesSince } from './own-cases'

/** The longest that the server takes to make a case (ms). */
const answerTime = 10_000

/** Cases for whose answer a page waits. What it leaves here when it ends, the next one looks after. */
const unsent = new UnsentMessages<CaseForm>('case')
const uid = 'new'

export async function whileUnsent<R>(root: MainRoot, form: CaseForm, send: () => Promise<R>): Promise<R> {
  const isHere = stayAt(root)
  const key = nextSendKey()
  unsent.keep(uid, key, form, latestTime(root))
  const reply = await send()
  // Whoever had to go meanwhile hears of it when they come back.
  if (isHere()) unsent.forget(uid, key)
  return reply
}

/** Somebody has sent a case and put the phone away: nothing else would tell them that nobody has got it. */
async function tellIfUnsent(root: MainRoot, key: number, form: CaseForm, since: number): Promise<void> {
  const isHere = stayAt(root)
  const isLeft = () => isHere() && unsent.all().some((one) => one.key === key)
  // Until then another tab may still send it.
  await wait(key + patience + answerTime - Date.now())
  if (!isLeft()) return
  await insist(async () => {
    const { data } = await ownCasesSince(root, since)
    if (!data || !isLeft()) return !!data
    unsent.forget(uid, key)
    const subject = processHtmlTags(form.subject ?? '')
    if (!data.some(isAbout(form)))
      root.$toaster.error(`Your case <b>${subject}</b> was not sent.`, { duration: null, keepAlive: true })
    return true
  }, isLeft)
}

export function tellOfUnsentCases(root: MainRoot): void {
  for (const { key, message, after = 0 } of unsent.all()) void tellIfUnsent(root, key, message, after)
}
