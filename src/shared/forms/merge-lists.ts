import { anyDifference } from '@/core/plain'

type IsSame<T> = (one: T, other: T) => boolean

/** Gives their entry with my changes since `before`, including fields that I have removed. */
function withChanges<T extends object>(their: T, my: T, before: Partial<T> = {}): T {
  const merged = { ...their }
  for (const name of Object.keys({ ...before, ...my }) as (keyof T)[]) {
    if (!anyDifference(my[name], before[name])) continue
    if (name in my) merged[name] = my[name]
    else delete merged[name]
  }
  return merged
}

/** Whether the remaining entries have been reordered. */
function isReordered<T>(before: T[], now: T[], isSame: IsSame<T>): boolean {
  const has = (list: T[]) => (entry: T) => list.some((other) => isSame(entry, other))
  const stayed = now.filter(has(before))
  return before.filter(has(now)).some((entry, place) => !isSame(entry, stayed[place]!))
}

/** Adds the new entries of `others`, each after the one that precedes it there. */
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
 * Merges two versions of a list that have both changed since `before`. If both have changed the same field,
 * `mine` wins. An entry that one side has removed and the other has changed stays.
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
