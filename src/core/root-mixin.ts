import type { Root } from './root'

type Method = (...args: never[]) => unknown
type MethodName<C> = { [K in keyof C]-?: NonNullable<C[K]> extends Method ? K : never }[keyof C]
type Computed<T> = (() => T) | { get(): T; set(value: T): void }
type Watcher = (value: never, old: never) => void

interface Hooks {
  beforeCreate?(): void
  created?(): void
  mounted?(): void
  beforeUnmount?(): void
  unmounted?(): void
}

type Methods<C, Given> = [Exclude<MethodName<C>, Given>] extends [never]
  ? unknown
  : { methods: Pick<C, Exclude<MethodName<C>, Given>> }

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
  return <State extends keyof Contract = never, Derived extends keyof Contract = never>(
    options: Hooks & {
      mixins?: object[]
      data?: () => { [K in State]: Contract[K] }
      computed?: { [K in Derived]: Computed<Contract[K]> }
      watch?: Record<string, Watcher | { handler: Watcher; immediate?: boolean; deep?: boolean }>
    } & Methods<Contract, State | Derived> &
      Complete<Contract, State | Derived | MethodName<Contract>> &
      ThisType<R>,
  ): object => options
}
