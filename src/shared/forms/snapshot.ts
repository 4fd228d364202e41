import { isSame } from '@/core/plain'

/** A field, or a field of a field, joined by a dot: "profession.id". */
export type FieldPath<F> = (keyof F & string) | `${keyof F & string}.${string}`

export interface Snapshot<F extends object> {
  /** The copied fields. */
  original: F
  equal(other: object): boolean
}

/**
 * Copies the fields of a form to compare them later. For a key like "profession.id", only this property is
 * compared if both values have it.
 */
export function makeSnapshot<F extends object>(source: F, keys?: readonly FieldPath<F>[]): Snapshot<F> {
  const paths = (keys ?? Object.keys(source)).map((key) => key.split('.'))
  const chosen = Object.fromEntries(paths.map(([field]) => [field, source[field as keyof F]]))
  const original: Record<string, unknown> = JSON.parse(JSON.stringify(chosen))

  const isKept = (other: Record<string, unknown>) => (path: string[]) => {
    const [field, subfield] = path as [string, string?]
    const sides = [original[field], other[field]] as (Record<string, unknown> | null | undefined)[]
    const isNarrow = subfield && sides[0] && typeof sides[1] === 'object' && sides[1]?.[subfield]
    const [before, now] = sides.map((side) => (isNarrow ? side![subfield] : side))
    return isSame(before, now)
  }

  return {
    original: original as F,
    equal: (other) =>
      paths.length ? paths.every(isKept(other as Record<string, unknown>)) : !Object.keys(other).length,
  }
}
