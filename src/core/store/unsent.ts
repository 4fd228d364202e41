import { persist } from '../persist'

const prefix = 'unsent:'

/**
 * Messages, notes and cases of which nobody knows yet whether the server has them. They outlive the page and the session,
 * scrambled as drafts are. Each has an entry of its own, so that tabs don't undo each other's.
 */
export class UnsentMessages<M extends object> {
  /** `gone` hears of what another tab has sent or taken back. */
  constructor(
    private readonly kind: string,
    private readonly gone?: (uid: string, key: number) => void,
  ) {}

  private nameOf = (uid: string, key: number) => `${prefix}${this.kind}:${uid}:${key}`

  /** `after` is the newest message that the thread had then. */
  keep(uid: string, key: number, message: M, after?: number): void {
    persist.user.obfuscation.setItem(this.nameOf(uid, key), JSON.stringify({ ...message, after }))
    this.follow(uid, key)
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

  all(): { uid: string; key: number; message: M; after?: number }[] {
    return unsentNames().flatMap((name) => {
      const [, kind, uid, key] = name.split(':')
      const entry = kind === this.kind && persist.user.obfuscation.getItem<M & { after?: number }>(name)
      if (!uid || !entry) return []
      this.follow(uid, Number(key))
      const { after, ...message } = entry
      return [{ uid, key: Number(key), message: message as unknown as M, after }]
    })
  }
}

const unsentNames = () =>
  persist.user
    .getKeys()
    .map((fullKey) => persist.user.unFullKey(fullKey) ?? '')
    .filter((name) => name.startsWith(prefix))

/** Whether a message, a note or a case waits that the server may not have. */
export const hasUnsent = (): boolean => unsentNames().length > 0

/** Whoever signs out leaves nothing behind. When the server ends a session, they wait for its user. */
export function forgetUnsent(): void {
  for (const name of unsentNames()) persist.user.removeItem(name)
}
