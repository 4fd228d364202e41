import { holdLock, ifLeft } from './page-lock'
import { stayAt } from './per-root'
import { persist } from './persist'
import { anyDifference } from './plain'
import type { Envelope } from './protocol/envelope'
import type { Root } from './root'
import { nextSendKey } from './send-key'
import { isLostReply, lostReply } from './socket/messages'
import { processHtmlTags } from './text'
import { untilSeen } from './wait'

/** The clocks of server and device may differ by this much (ms). */
const drift = 10 * 60_000

/**
 * Whatever is made from now on is newer than this: the latest of which the server has told, by its own clock. That of
 * the device may be wrong, and has to do only where nothing has been told.
 */
export const latestTime = ({ chatThreadGroupsStore }: Root): number =>
  Math.max(0, ...chatThreadGroupsStore.map((group) => group.last_message_timestamp)) || Date.now() - drift

/** What the server must get once, however often somebody presses: a case with its files, a card, a referral. */
export interface Deed<Form extends object, Mark, Made> {
  /** "case": names what is kept in the browser. */
  kind: string
  /** Tells what is there before a try, by uids or by the server's clock. Nothing is awaited: the page may end first. */
  mark(root: Root, form: Form): Mark
  /**
   * What the server has made of a try, if anything. `differs`: it is not what was sent. Somebody has changed it since,
   * or it is another one.
   */
  find(root: Root, form: Form, mark: Mark): Promise<{ made?: Made; differs?: boolean; error?: string }>
  /**
   * For the question when the form or what is there was changed since: what is there, its page, and what the form
   * would make. Without it nobody is asked, and `act` corrects what is there.
   */
  names?(root: Root, made: Made, form: Form): { there: string; path: string; wanted: string }
  /** What is told when the page ended too soon, as markup; nothing when all is there. */
  missing?(root: Root, form: Form, made?: Made): string | undefined
}

interface Try<Form, Mark> {
  form: Form
  mark: Mark
  /** Nothing had told yet what is there: whatever is found may be older. */
  isBlind: boolean
  /** Where it was written. */
  path: string
  /** Its user knows that the answer was lost, or will hear nothing of it. */
  isTold: boolean
  /** Its draft was sent, reset or begun anew: no further press is about it. */
  isOver?: boolean
}
type AnyTry = Try<object, unknown>

const prefix = 'try:'
const namesOf = (begin: string) =>
  persist.user
    .getKeys()
    .map((key) => persist.user.unFullKey(key) ?? '')
    .filter((name) => name.startsWith(begin))
const read = <T = AnyTry>(name: string) => persist.user.obfuscation.getItem<T | null>(name, null)
const write = (name: string, entry: AnyTry) => persist.user.obfuscation.setItem(name, entry)
const forget = (name: string) => persist.user.removeItem(name)

/** Without a draft, whoever presses so much later means another one (ms). */
const memory = 15 * 60_000

/** Whether the next press may be about the same. */
function isOpen(name: string): boolean {
  const [, , writing, key] = name.split(':')
  const hasDraft = persist.user.getItem(decodeURIComponent(writing!), null, { raw: true }) !== null
  return !read(name)?.isOver && (hasDraft || Date.now() - Number(key) < memory)
}

/** Somebody has yet to hear of a try that may have come to nothing. */
export const hasUntold = (): boolean => namesOf(prefix).some((name) => !read(name)?.isTold)

/** Whoever signs out leaves nothing behind. */
export const forgetTries = (): void => namesOf(prefix).forEach(forget)

const triesOf = (writing: string) =>
  namesOf(prefix).filter((name) => name.split(':')[2] === encodeURIComponent(writing))

/** Nobody knows whether the server has got it. */
export const mayBeSent = (writing: string): boolean => triesOf(writing).some(isOpen)

/** The draft was sent, reset or begun anew. What is still on its way goes on, and is told of if it never arrives. */
export function endWriting(writing: string): void {
  for (const name of triesOf(writing)) {
    const entry = read(name)
    if (!entry || entry.isTold) forget(name)
    else write(name, { ...entry, isOver: true })
  }
}

/** Stays until it is put away, and leads to where it can be mended. */
export const tellUnsent = (root: Root, text: string, path: string) =>
  root.$toaster.error(text, {
    duration: null,
    keepAlive: true,
    action: [
      {
        text: 'view',
        onClick(_event, toast) {
          void root.$router.push(path)
          toast.goAway(0)
        },
      },
      root.$toaster.CLOSE_ACTION,
    ],
  })

/**
 * A try is kept in the browser until the server has answered. After a lost answer the next press first looks what is
 * there, and when the page ended too soon, another one tells its user.
 */
export function once<Form extends object, Mark, Made>(deed: Deed<Form, Mark, Made>) {
  type Kept = Try<Form, Mark>
  const begin = `${prefix}${deed.kind}:`

  /** Gives nothing for whoever does not answer. */
  async function wantsAnother(root: Root, made: Made, form: Form): Promise<boolean> {
    const { there, path, wanted } = deed.names!(root, made, form)
    const [before, now] = [there, wanted].map(processHtmlTags)
    const texts =
      before === now
        ? { yesText: 'Open It', noText: 'Create Another' }
        : { yesText: `Open ${before}`, noText: `Create ${now}` }
    let isAnother = false
    const question = root.$prompt
      .yesNo('Created already', `<b>${before}</b> has been created already.`, { ...texts, escapes: true })
      .no(() => (isAnother = true))
    if (await question.answer) void root.$router.push(path)
    return isAnother
  }

  /**
   * `writing` is the key of the draft; what has none is named by what it is about. `act` gets what a lost try has made
   * and of which form, and sends the rest.
   */
  function send<R extends Envelope>(
    root: Root,
    writing: string,
    fields: Form,
    act: (made?: Made, sent?: Form) => Promise<R>,
  ): Promise<R> {
    const isHere = stayAt(root)
    // What is written while this one asks is not what was sent.
    const form = JSON.parse(JSON.stringify(fields)) as Form
    const of = `${begin}${encodeURIComponent(writing)}:`
    const before = namesOf(of).find(isOpen)
    const lost = before ? read<Kept>(before) : null
    const name = of + nextSendKey()
    const fresh = (): Kept => ({
      form,
      mark: deed.mark(root, form),
      isBlind: !!deed.names && !root.wsReady('my-chat-groups'),
      path: window.location.pathname,
      isTold: !deed.missing,
    })
    // Before anything is awaited: without a line the page may end first.
    write(name, lost ? { ...lost, isTold: !deed.missing } : fresh())
    for (const one of namesOf(prefix)) if (one === before || (read(one)?.isTold && !isOpen(one))) forget(one)

    let isAnswered = false
    async function attempt(made?: Made, sent?: Form): Promise<R> {
      const reply = await act(made, sent)
      isAnswered = !isLostReply(reply)
      return reply
    }
    async function run(): Promise<R> {
      if (!lost) return attempt()
      const { made, differs, error } = await deed.find(root, lost.form, lost.mark)
      if (error) return { error } as R
      const isSure = !differs && !lost.isBlind && !anyDifference(lost.form, form)
      const isAsked = made !== undefined && deed.names && !isSure
      if (isAsked && isHere() && !(await wantsAnother(root, made, form)))
        return { error: 'Nothing was sent', level: 'info' } as R
      if (!isHere()) return lostReply() as unknown as R
      const known = isAsked ? undefined : made
      write(name, { ...fresh(), ...(known !== undefined && { mark: lost.mark }) })
      return known === undefined ? attempt() : attempt(known, lost.form)
    }
    async function settle() {
      await sending
      if (!isAnswered) await untilSeen()
      const kept = isHere() && read<Kept>(name)
      // Whoever had to go meanwhile hears of it when they come back.
      if (!kept) return
      if (isAnswered || kept.isOver) forget(name)
      else write(name, { ...kept, isTold: true })
    }
    const sending = run()
    holdLock(name, settle())
    return sending
  }

  async function tellOf(root: Root, name: string): Promise<boolean> {
    const isHere = stayAt(root)
    const entry = read<Kept>(name)
    if (!entry || entry.isTold) return true
    const { made, error } = await deed.find(root, entry.form, entry.mark)
    if (error) return false
    const kept = isHere() && read<Kept>(name)
    if (!kept || kept.isTold) return true
    if (kept.isOver) forget(name)
    else write(name, { ...kept, isTold: true })
    const text = deed.missing!(root, entry.form, made)
    const there = made !== undefined && deed.names?.(root, made, entry.form).path
    if (text) tellUnsent(root, text, there || entry.path)
    return true
  }

  return {
    send,
    /** Tells what became of those whose page has ended. Gives whether the server has answered. */
    async tellOfLeft(root: Root): Promise<boolean> {
      const answers = await Promise.all(namesOf(begin).map((name) => ifLeft(name, () => tellOf(root, name))))
      return !answers.includes(false)
    },
  }
}
