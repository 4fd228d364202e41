import { persist } from '../persist'

const prefix = 'unsent:'

/**
 * Messages and notes of which nobody knows yet whether the server has them. They outlive the page and the session,
 * scrambled as drafts are. Each has an entry of its own, so that tabs don't undo each other's.
 */
export class UnsentMessages<M extends object> {
  constructor(private readonly kind: string) {}

  private nameOf = (uid: string, key: number) => `${prefix}${this.kind}:${uid}:${key}`

  /** `after` is the newest message that the thread had then. */
  keep(uid: string, key: number, message: M, after?: number): void {
    persist.user.obfuscation.setItem(this.nameOf(uid, key), JSON.stringify({ ...message, after }))
  }

  forget(uid: string, key: number): void {
    persist.user.removeItem(this.nameOf(uid, key))
  }

  all(): { uid: string; message: M; after?: number }[] {
    return unsentNames().flatMap((name) => {
      const [, kind, uid] = name.split(':')
      const entry = kind === this.kind && persist.user.obfuscation.getItem<M & { after?: number }>(name)
      if (!uid || !entry) return []
      const { after, ...message } = entry
      return [{ uid, message: message as unknown as M, after }]
    })
  }
}

const unsentNames = () =>
  persist.user
    .getKeys()
    .map((fullKey) => persist.user.unFullKey(fullKey) ?? '')
    .filter((name) => name.startsWith(prefix))

/** Whoever signs out leaves nothing behind. When the server ends a session, they wait for its user. */
export function forgetUnsent(): void {
  for (const name of unsentNames()) persist.user.removeItem(name)
}
