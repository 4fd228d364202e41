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

/**
 * One slice of the root store. `Contract` says what the slice adds to the root;
 * inside, `this` is the whole root `R`.
 *
 *   export const _users = rootMixin<UsersStore>()({ data: …, computed: …, methods: … })
 */
export function rootMixin<Contract, R = Root>() {
  return <
    State extends keyof Contract = never,
    Derived extends keyof Contract = never,
    Verb extends keyof Contract = never,
  >(
    options: Hooks & {
      mixins?: object[]
      data?: () => { [K in State]: Contract[K] }
      computed?: { [K in Derived]: Computed<Contract[K]> }
      methods?: { [K in Verb]: Contract[K] }
      watch?: Record<string, Watcher | { handler: Watcher; immediate?: boolean; deep?: boolean }>
    } & Complete<Contract, State | Derived | Verb> &
      ThisType<R>,
  ): object => options
}
