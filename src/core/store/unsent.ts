import { persist } from '../persist'

const prefix = 'unsent:'

/**
 * Messages and notes that did not reach the server outlive a reload, scrambled as drafts are. Each has an entry of its
 * own, so that tabs don't undo each other's.
 */
export class UnsentMessages<M extends object> {
  constructor(private readonly kind: string) {}

  private nameOf = (uid: string, key: number) => `${prefix}${this.kind}:${uid}:${key}`

  keep(uid: string, key: number, message: M): void {
    persist.user.obfuscation.setItem(this.nameOf(uid, key), JSON.stringify(message))
  }

  forget(uid: string, key: number): void {
    persist.user.removeItem(this.nameOf(uid, key))
  }

  all(): { uid: string; message: M }[] {
    return unsentNames().flatMap((name) => {
      const [, kind, uid] = name.split(':')
      const message = kind === this.kind && persist.user.obfuscation.getItem<M>(name)
      return uid && message ? [{ uid, message }] : []
    })
  }
}

const unsentNames = () =>
  persist.user
    .getKeys()
    .map((fullKey) => persist.user.unFullKey(fullKey) ?? '')
    .filter((name) => name.startsWith(prefix))

/** They go with whoever signs out. */
export function forgetUnsent(): void {
  for (const name of unsentNames()) persist.user.removeItem(name)
}
