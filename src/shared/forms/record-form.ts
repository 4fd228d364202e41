import { computed, reactive, shallowRef, watch } from 'vue'
import { anyDifference, deepToRaw } from '@/core/plain'
import type { Envelope } from '@/core/protocol/envelope'
import type { FieldPath } from './snapshot'
import { makeSnapshot } from './snapshot'

/** Joins what the form and the record have made of a field since `before`. */
export type Merge<F> = {
  [Field in keyof F]?: (before: F[Field], mine: F[Field], theirs: F[Field]) => F[Field]
}

/** Changed fields, and how they stood before. */
export interface Changes<F> {
  before: Partial<F>
  mine: Partial<F>
}

/** The server may trim a text, and keep nothing of an empty one. */
const asKept = (value: unknown) => (typeof value === 'string' ? value.trim() : value) || null

/**
 * The fields of a form, as its own copy of a record. What nobody has touched follows the record; what somebody
 * has changed stays under their hand. So the form always holds what a save has to send.
 *
 * `read` gives the fields as the record has them, or nothing while it has not arrived. Keys like
 * "profession.id" say by what a field is compared. A touched field with a `merge` takes in what the record has got
 * since when it is saved: nothing moves under somebody's cursor. Fields that only make sense together are touched
 * together.
 */
export function useRecordForm<F extends object>(
  blank: F,
  read: () => Partial<F> | null | undefined = () => null,
  keys = Object.keys(blank) as FieldPath<F>[],
  merge: Merge<F> = {},
  together: (keyof F)[][] = [],
) {
  const fieldOf = (key: FieldPath<F>) => key.split('.')[0] as keyof F & string
  const isSame = (one: F, other: F, key: FieldPath<F>) => makeSnapshot(one, [key]).equal(other)

  const form = reactive(deepToRaw(blank)) as F
  /** What the form is compared with: the record, or what has just been saved. */
  const snapshot = shallowRef(makeSnapshot(form, keys))
  const isDirty = computed(() => !snapshot.value.equal(form))

  /** What the record does not have stays blank. */
  const present = (record: Partial<F> | null | undefined): F => {
    const known = Object.entries(record ?? {}).filter(([, value]) => value !== undefined)
    return deepToRaw({ ...blank, ...Object.fromEntries(known) })
  }

  /** The record when the form last looked. */
  let seen = present(null)
  /** Whatever has become of it: what the form itself has made of the record is no news. */
  let sent: F | undefined
  let saves = 0

  const changedFields = (before: F, after: F): (keyof F)[] =>
    keys.filter((key) => !isSame(before, after, key)).map(fieldOf)
  const changes = (before: F, after: F) =>
    Object.fromEntries(changedFields(before, after).map((field) => [field, after[field]])) as Partial<F>

  /** Whoever changes a field decides about those that belong to it, too. */
  const withOthers = (fields: (keyof F)[]): (keyof F)[] => [
    ...fields,
    ...together.filter((group) => group.some((field) => fields.includes(field))).flat(),
  ]

  /** Leaves the form alone while a save is under way: the record may still show what was there before. */
  function follow(isSaving = false) {
    const record = read()
    if (!record || saves) return
    const now = present(record)
    const saved = { ...snapshot.value.original }
    const touched = withOthers(changedFields(saved, form))
    for (const key of keys) {
      const field = fieldOf(key)
      if (isSame(seen, now, field)) continue
      if (!touched.includes(field)) form[field] = deepToRaw(now[field])
      else if (merge[field] && !(sent && isSame(sent, now, field))) {
        if (!isSaving) {
          now[field] = seen[field]
          continue
        }
        form[field] = merge[field](saved[field], deepToRaw(form[field]), deepToRaw(now[field]))
      }
      saved[field] = now[field]
    }
    seen = now
    snapshot.value = makeSnapshot(saved, keys)
  }
  watch(read, () => follow(), { deep: true, immediate: true })

  /** The record as it is `now`, with what it lacks of the changes since `before`. */
  function complete(now: F, before: F, written: F): F {
    const whole = { ...now }
    const lacks = (field: keyof F) => anyDifference(asKept(now[field]), asKept(written[field]))
    const missing = changedFields(before, written).filter(lacks)
    for (const field of withOthers(missing))
      whole[field] = merge[field]?.(before[field], written[field], now[field]) ?? written[field]
    return whole
  }

  /**
   * Sends the form, or its changes alone. Where a success comes back, the record has what was sent: `look` makes sure
   * of that, for whoever saved in the same moment may have sent the old fields along.
   */
  async function save<R extends Envelope | boolean | undefined>(
    send: (fields: F, changes: Partial<F>) => Promise<R>,
    look?: () => Promise<Partial<F> | null | undefined>,
  ): Promise<R> {
    const isDone = (reply: R) => !!reply && !(typeof reply === 'object' && reply.error)
    follow(true)
    const before = snapshot.value.original
    const written = (sent = deepToRaw(form))
    saves++
    try {
      let reply = await send(written, changes(before, written))
      const record = isDone(reply) && (await look?.())
      if (record) {
        const now = present(record)
        const whole = complete(now, before, written)
        if (changedFields(now, whole).length) {
          reply = await send(whole, changes(now, whole))
          await look?.()
        }
      }
      if (isDone(reply)) snapshot.value = makeSnapshot(written, keys)
      return reply
    } finally {
      saves--
      follow()
    }
  }

  /** What a lost page leaves to the next one. */
  const unsaved = (): Changes<F> => {
    const { original } = snapshot.value
    return { before: changes(form, original), mine: changes(original, form) }
  }

  /** Goes on as if the form had been open all the time. */
  function resume({ before, mine }: Changes<F>) {
    seen = { ...seen, ...before }
    snapshot.value = makeSnapshot({ ...snapshot.value.original, ...before }, keys)
    Object.assign(form, mine)
    follow()
  }

  /** Gives up what was changed. */
  function reset() {
    seen = present(read())
    Object.assign(form, deepToRaw(seen))
    snapshot.value = makeSnapshot(seen, keys)
  }

  return { form, snapshot, isDirty, save, reset, unsaved, resume }
}
