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

/** The server may have trimmed either. */
const isSameLine = (one?: string, other?: string) => one?.trim() === other?.trim()

const holds = (lines: string[], line: string) => lines.some((one) => isSameLine(one, line))

/** For each line where it stands in the other text, so that as many as possible are found in their order. */
function placesIn(other: string[], lines: string[]): (number | undefined)[] {
  // How many lines can be found from a pair of places on.
  const found = Array.from({ length: lines.length + 1 }, () => new Uint16Array(other.length + 1))
  for (let i = lines.length - 1; i >= 0; i--)
    for (let j = other.length - 1; j >= 0; j--)
      found[i]![j] = isSameLine(lines[i], other[j])
        ? found[i + 1]![j + 1]! + 1
        : Math.max(found[i + 1]![j]!, found[i]![j + 1]!)
  let at = 0
  return lines.map((line, i) => {
    while (at < other.length && !isSameLine(line, other[at]) && found[i]![at] === found[i]![at + 1]) at++
    return isSameLine(line, other[at]) ? at++ : undefined
  })
}

/** What both have made of the lines between two that neither has touched. */
function joinLines(before: string[], mine: string[], theirs: string[]): string[] {
  if (!anyDifference(mine, before)) return theirs
  const isReplaced = (line: string) => holds(before, line) && !holds(theirs, line)
  const place = mine.findIndex(isReplaced)
  const written = theirs.filter((line) => !holds(before, line) && !holds(mine, line))
  const kept = mine.filter((line) => !isReplaced(line))
  kept.splice(place < 0 ? kept.length : place, 0, ...written)
  return kept
}

/** The same for texts, line by line. Where both changed the same line, both versions stand there. */
export function mergeTexts(before: string | null, mine: string | null, theirs: string | null): string {
  const [old, my, their] = [before, mine, theirs].map((text) => (text ? text.split('\n') : [])) as [
    string[],
    string[],
    string[],
  ]
  const [inMine, inTheirs] = [placesIn(my, old), placesIn(their, old)]
  const merged: string[] = []
  let [from, fromMine, fromTheirs] = [0, 0, 0]
  for (let to = 0; to <= old.length; to++) {
    const isEnd = to === old.length
    const [toMine, toTheirs] = isEnd ? [my.length, their.length] : [inMine[to], inTheirs[to]]
    if (toMine === undefined || toTheirs === undefined) continue
    const between = [
      old.slice(from, to),
      my.slice(fromMine, toMine),
      their.slice(fromTheirs, toTheirs),
    ] as const
    merged.push(...joinLines(...between), ...my.slice(toMine, toMine + 1))
    ;[from, fromMine, fromTheirs] = [to + 1, toMine + 1, toTheirs + 1]
  }
  return merged.join('\n')
}
