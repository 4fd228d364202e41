import { holdLock, ifLeft } from './page-lock'
import { stayAt } from './per-root'
import { persist } from './persist'
import { anyDifference } from './plain'
import type { Envelope } from './protocol/envelope'
import type { Root } from './root'
import { nextSendKey } from './send-key'
import { isLostReply, lostReply } from './socket/messages'
import { untilSeen } from './wait'

/** The clocks of server and device may differ by this much (ms). */
const drift = 10 * 60_000

/**
 * Gives a time that is older than everything the server creates from now on. It is the latest time received
 * from the server; the device's clock, which may be wrong, is used only if the user has no conversations.
 */
export const latestTime = ({ chatThreadGroupsStore }: Root): number =>
  Math.max(0, ...chatThreadGroupsStore.map((group) => group.last_message_timestamp)) || Date.now() - drift

/** What the server must carry out only once, for example creating a case or sharing files. */
export interface Deed<Form extends object, Mark, Made> {
  /** Part of the storage key, for example "case". */
  kind: string
  /** Describes what exists before an attempt, by uids or by the server's clock. */
  mark(root: Root, form: Form): Mark
  /** Finds what the server has created from exactly this form since the mark. */
  find(root: Root, form: Form, mark: Mark): Promise<{ made?: Made; error?: string }>
  /** Gives the message for a page that closed too early, as markup; undefined if everything was created. */
  missing(root: Root, form: Form, made?: Made): string | undefined
  /** The page on which the user can send the rest. By default, it is the page of the form. */
  pathOf?(made: Made): string
}

interface Try<Form, Mark> {
  form: Form
  mark: Mark
  /** The page on which it was sent. */
  path: string
  /** The user knows that the answer was lost. */
  isTold?: boolean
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

/** How long after a lost answer the same form counts as a repetition (ms). */
const memory = 15 * 60_000
const isRecent = (name: string) => Date.now() - Number(name.split(':')[2]) < memory

/** Whether the user has yet to be told of a request that may not have arrived. */
export const hasUntold = (): boolean => namesOf(prefix).some((name) => !read(name)?.isTold)

export const forgetTries = (): void => namesOf(prefix).forEach(forget)

/** Shows an error that stays until the user closes it, with a link to the page for sending again. */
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
 * Makes a sender that lets the server create a record only once. It stores each form in the browser until the
 * server has answered. After a lost answer, the same form is sent again only if the server does not have it;
 * a changed form is a new record. If the page closes too early, the next page tells the user.
 */
export function once<Form extends object, Mark, Made>(deed: Deed<Form, Mark, Made>) {
  type Kept = Try<Form, Mark>
  const begin = `${prefix}${deed.kind}:`

  /** Sends a form with `act`, which gets what an earlier attempt has created. */
  function send<R extends Envelope>(root: Root, fields: Form, act: (made?: Made) => Promise<R>): Promise<R> {
    const isHere = stayAt(root)
    // Copies the form, because the user may change it while it is being sent.
    const form = JSON.parse(JSON.stringify(fields)) as Form
    for (const old of namesOf(prefix)) if (!isRecent(old) && read(old)?.isTold) forget(old)
    const isSame = (one: string) => isRecent(one) && !anyDifference(read(one)?.form, form)
    const before = namesOf(begin).find(isSame)
    const lost = before && read<Kept>(before)
    const name = begin + nextSendKey()
    // Stores the form before the first `await`, because the page may close at any time.
    write(name, { form, mark: lost ? lost.mark : deed.mark(root, form), path: window.location.pathname })
    if (before) forget(before)

    let isAnswered = false
    async function run(): Promise<R> {
      const { made, error } = lost ? await deed.find(root, form, lost.mark) : {}
      if (error) return { error } as R
      if (!isHere()) return lostReply() as unknown as R
      const reply = await act(made)
      isAnswered = !isLostReply(reply)
      return reply
    }
    async function settle() {
      await sending
      if (!isAnswered) await untilSeen()
      const kept = isHere() && read<Kept>(name)
      // A user who was signed out meanwhile is told at the next sign-in.
      if (!kept) return
      if (isAnswered) forget(name)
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
    // The user may have sent it again meanwhile.
    if (!isHere() || !read(name)) return true
    write(name, { ...entry, isTold: true })
    const text = deed.missing(root, entry.form, made)
    if (text) tellUnsent(root, text, (made !== undefined && deed.pathOf?.(made)) || entry.path)
    return true
  }

  return {
    send,
    /** Tells the user about forms whose page closed too early. Gives false if the server did not answer. */
    async tellOfLeft(root: Root): Promise<boolean> {
      const answers = await Promise.all(namesOf(begin).map((name) => ifLeft(name, () => tellOf(root, name))))
      return !answers.includes(false)
    },
  }
}
