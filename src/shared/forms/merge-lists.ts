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
export function mergeLists<T>(
  before: T[],
  mine: T[],
  theirs: T[],
  isSame: IsSame<T> = (one, other) => one === other,
): T[] {
  const find = (list: T[], entry: T) => list.find((other) => isSame(entry, other))
  const all = isReordered(before, mine, isSame)
    ? withNew(mine, theirs, isSame)
    : withNew(theirs, mine, isSame)

  return all.flatMap((entry) => {
    const [old, my, their] = [find(before, entry), find(mine, entry), find(theirs, entry)]
    if (my && their)
      return typeof my === 'object' ? withChanges(their as T & object, my, old as T & object) : my
    const left = (my ?? their)!
    return !old || anyDifference(left, old) ? left : []
  })
}

/** Where a row of lines stands in a text. The server may have trimmed either. */
const placesOf = (row: string[], lines: string[]): number[] =>
  row.length
    ? lines.flatMap((_, at) => (row.every((line, n) => lines[at + n]?.trim() === line.trim()) ? at : []))
    : []

/**
 * The same for texts. Where the lines that the other changed are not there any more, the new ones come at the end:
 * nothing that either wrote is lost or taken apart.
 */
export function mergeTexts(before: string | null, mine: string | null, theirs: string | null): string {
  const [old, my, now] = [before, mine, theirs].map((text) => (text ? text.split('\n') : [])) as [
    string[],
    string[],
    string[],
  ]
  const shorter = Math.min(old.length, now.length)
  let start = 0
  while (start < shorter && old[start] === now[start]) start++
  let end = 0
  while (end < shorter - start && old.at(-1 - end) === now.at(-1 - end)) end++

  const changed = old.slice(start, old.length - end)
  const written = now.slice(start, now.length - end)
  const places = placesOf(changed, my)
  if (places.length === 1) my.splice(places[0]!, changed.length, ...written)
  else if (!placesOf(written, my).length) my.push(...written)
  return my.join('\n')
}
