import { nextUser, perRoot } from './per-root'
import type { Root } from './root'

type Computed<T> = (() => T) | { get(): T; set(value: T): void }
type Watcher = (value: never, old: never) => void

interface Hooks {
  beforeCreate?(): void
  created?(): void
  mounted?(): void
  beforeUnmount?(): void
  unmounted?(): void
}

/** Turns a member of the contract that no section provides into a compile error that names it. */
type Complete<C, Given> = [Exclude<keyof C, Given>] extends [never]
  ? unknown
  : { missing: Exclude<keyof C, Given> }

interface State {
  ofPage?(): object
  ofUser?(): object
}

const slicesOf = perRoot((): State[] => [])

/** Resets the user's state in every slice, except for what is `kept`. */
export function forgetUser(root: Root, kept: Partial<Root> = {}): void {
  for (const { ofUser } of slicesOf(root)) Object.assign(root, { ...ofUser?.(), ...kept })
  nextUser(root)
}

/**
 * Makes one slice of the root store. `Contract` says what the slice adds to the root; inside, `this` is the
 * whole root `R`. State in `ofUser` is reset at sign-out, because the page may stay open for the next user.
 *
 *   export const _users = rootMixin<UsersStore>()({ ofUser: …, computed: …, methods: … })
 */
export function rootMixin<Contract, R = Root>() {
  return <
    OfPage extends keyof Contract = never,
    OfUser extends keyof Contract = never,
    Derived extends keyof Contract = never,
    Verb extends keyof Contract = never,
  >(
    options: Hooks & {
      mixins?: object[]
      /** State that stays when the user signs out. */
      ofPage?: () => { [K in OfPage]: Contract[K] }
      /** State that is reset when the user signs out. */
      ofUser?: () => { [K in OfUser]: Contract[K] }
      computed?: { [K in Derived]: Computed<Contract[K]> }
      methods?: { [K in Verb]: Contract[K] }
      watch?: Record<string, Watcher | { handler: Watcher; immediate?: boolean; deep?: boolean }>
    } & Complete<Contract, OfPage | OfUser | Derived | Verb> &
      ThisType<R>,
  ): object => ({
    ...options,
    data(this: Root) {
      const { ofPage, ofUser }: State = options
      slicesOf(this).push(options)
      return { ...ofPage?.(), ...ofUser?.() }
    },
  })
}
