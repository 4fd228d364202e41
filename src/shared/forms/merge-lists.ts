import { anyDifference } from '@/core/plain'

type IsSame<T> = (one: T, other: T) => boolean

/** Their entry with what I have changed since `before`; a field that I have emptied may be missing from mine. */
function withChanges<T extends object>(their: T, my: T, before: Partial<T> = {}): T {
  const merged = { ...their }
  for (const name of Object.keys({ ...before, ...my }) as (keyof T)[]) {
    if (!anyDifference(my[name], before[name])) continue
    if (name in my) merged[name] = my[name]
    else delete merged[name]
  }
  return merged
}

/** Whether the entries that stayed have another order than before. */
function isReordered<T>(before: T[], now: T[], isSame: IsSame<T>): boolean {
  const has = (list: T[]) => (entry: T) => list.some((other) => isSame(entry, other))
  const stayed = now.filter(has(before))
  return before.filter(has(now)).some((entry, place) => !isSame(entry, stayed[place]!))
}

/** Each new entry of `others` comes behind the one that it follows there. */
function withNew<T>(list: T[], others: T[], isSame: IsSame<T>): T[] {
  const all = [...list]
  others.forEach((entry, place) => {
    if (all.some((other) => isSame(entry, other))) return
    const follows = others[place - 1]
    const at = follows ? all.findIndex((other) => isSame(follows, other)) + 1 : 0
    all.splice(at, 0, entry)
  })
  return all
}

/**
 * Two people have changed the same list: what either added, changed, moved or removed since `before` holds.
 * Where both changed the same field, mine does; what one removed and the other changed stays.
 */
export function mergeLists<T extends object>(before: T[], mine: T[], theirs: T[], isSame: IsSame<T>): T[] {
  const find = (list: T[], entry: T) => list.find((other) => isSame(entry, other))
  const all = isReordered(before, mine, isSame)
    ? withNew(mine, theirs, isSame)
    : withNew(theirs, mine, isSame)

  return all.flatMap((entry) => {
    const [old, my, their] = [find(before, entry), find(mine, entry), find(theirs, entry)]
    if (my && their) return withChanges(their, my, old)
    const left = (my ?? their)!
    return !old || anyDifference(left, old) ? left : []
  })
}
