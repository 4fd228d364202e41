import { forgetTries, hasUntold, tellUnsent } from '../once'
import { holdLock, ifLeft } from '../page-lock'
import { stayAt } from '../per-root'
import { persist } from '../persist'
import type { Envelope } from '../protocol'
import type { Root } from '../root'
import { processHtmlTags } from '../text'
import { untilSeen } from '../wait'

const prefix = 'unsent:'

/** Where something was written: a conversation, a team, a patient's card. */
export interface Place {
  name?: string | null
  path: string
}

interface Kept {
  /** The id of the thread's newest message when this one was written. */
  after?: number
  place?: Place
  /** Whether the user knows that it was not sent. */
  isTold?: boolean
}

interface Unsent<M> extends Kept {
  uid: string
  key: number
  message: M
}

/**
 * Messages and notes that the server has not confirmed yet. They are kept in the browser beyond the page and
 * the session, obfuscated like drafts. Each has its own entry, so that tabs do not overwrite each other's.
 */
export class UnsentMessages<M extends object> {
  /** `gone` is called when another tab has sent or discarded a message. */
  constructor(
    private readonly kind: string,
    private readonly gone?: (uid: string, key: number) => void,
  ) {}

  private nameOf = (uid: string, key: number) => `${prefix}${this.kind}:${uid}:${key}`

  keep(uid: string, key: number, message: M, kept: Kept): void {
    persist.user.obfuscation.setItem(this.nameOf(uid, key), { ...message, ...kept })
    this.follow(uid, key)
  }

  private tell(uid: string, key: number, isTold: boolean): void {
    const kept = persist.user.obfuscation.getItem<M & Kept>(this.nameOf(uid, key))
    if (kept) persist.user.obfuscation.setItem(this.nameOf(uid, key), { ...kept, isTold })
  }

  /** Keeps other pages from reporting the message until the answer comes, and after the user saw an error. */
  during(root: Root, uid: string, key: number, answer: Promise<Envelope>): void {
    const isHere = stayAt(root)
    this.tell(uid, key, false)
    const settle = async () => {
      const { error } = await answer
      if (error) await untilSeen()
      if (error && isHere()) this.tell(uid, key, true)
    }
    holdLock(this.nameOf(uid, key), settle())
  }

  private follow(uid: string, key: number): void {
    const name = this.nameOf(uid, key)
    persist.user.off(name)
    if (this.gone) persist.user.on(name, ({ newValue }) => newValue === null && this.gone!(uid, key))
  }

  forget(uid: string, key: number): void {
    persist.user.off(this.nameOf(uid, key))
    persist.user.removeItem(this.nameOf(uid, key))
  }

  all(): Unsent<M>[] {
    return unsentNames().flatMap((name) => {
      const [, kind, uid, key] = name.split(':')
      const entry = kind === this.kind && persist.user.obfuscation.getItem<M & Kept>(name)
      if (!uid || !entry) return []
      this.follow(uid, Number(key))
      const { after, place, isTold, ...message } = entry
      return [{ uid, key: Number(key), message: message as unknown as M, after, place, isTold }]
    })
  }

  /**
   * Tells the user of messages that a closed page could not send, once for each place. `isMissing` asks the
   * server, and gives nothing without an answer. Gives whether the server answered.
   */
  async tellOfLeft(
    root: Root,
    textFor: (name: string) => string,
    isMissing: (one: Unsent<M>) => Promise<boolean | undefined>,
  ): Promise<boolean> {
    const places = new Map<string, Place>()
    const look = async (one: Unsent<M>): Promise<boolean> => {
      const answer = await isMissing(one)
      if (answer) {
        this.tell(one.uid, one.key, true)
        if (one.place) places.set(one.place.path, one.place)
      }
      return answer !== undefined
    }
    const left = this.all().filter(({ isTold }) => !isTold)
    const answers = await Promise.all(
      left.map((one) => ifLeft(this.nameOf(one.uid, one.key), () => look(one))),
    )
    for (const { name, path } of places.values())
      tellUnsent(root, textFor(`<b>${processHtmlTags(name ?? '')}</b>`), path)
    return !answers.includes(false)
  }
}

const unsentNames = () =>
  persist.user
    .getKeys()
    .map((fullKey) => persist.user.unFullKey(fullKey) ?? '')
    .filter((name) => name.startsWith(prefix))

/** Whether there is unsent work that would be lost when the user signs out. */
export const hasUnsent = (): boolean => unsentNames().length > 0 || hasUntold()

export const unsentWarning = 'What you have written is not sent yet, and would be lost.'

/** Deletes unsent work when the user signs out. It is kept when the server ends the session. */
export function forgetUnsent(): void {
  for (const name of unsentNames()) persist.user.removeItem(name)
  forgetTries()
}
