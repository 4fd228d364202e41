import { computed, reactive, shallowRef, watch } from 'vue'
import { deepToRaw } from '@/core/plain'
import type { Envelope } from '@/core/protocol/envelope'
import type { FieldPath } from './snapshot'
import { makeSnapshot } from './snapshot'

/** Joins what the form and the record have made of a field since `before`. */
export type Merge<F> = {
  [Field in keyof F]?: (before: F[Field], mine: F[Field], theirs: F[Field]) => F[Field]
}

/**
 * The fields of a form, as its own copy of a record. What nobody has touched follows the record; what somebody
 * has changed stays under their hand. So the form always holds what a save has to send.
 *
 * `read` gives the fields as the record has them, or nothing while it has not arrived. Keys like
 * "profession.id" say by what a field is compared. A touched field with a `merge` takes in what the record has got
 * since; texts do so when they are saved, and nothing moves under somebody's cursor. Fields that only make sense
 * together are touched together.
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

  /** Leaves the form alone while a save is under way: the record may still show what was there before. */
  function follow(isSaving = false) {
    const record = read()
    if (!record || saves) return
    const now = present(record)
    const saved = { ...snapshot.value.original }
    const touched: (keyof F)[] = keys.filter((key) => !isSame(saved, form, key)).map(fieldOf)
    const isTouched = (field: keyof F) =>
      touched.includes(field) ||
      together.some((fields) => fields.includes(field) && fields.some((one) => touched.includes(one)))
    for (const key of keys) {
      const field = fieldOf(key)
      if (isSame(seen, now, field)) continue
      if (!isTouched(field)) form[field] = deepToRaw(now[field])
      else if (merge[field] && !(sent && isSame(sent, now, field))) {
        if (typeof form[field] === 'string' && !isSaving) {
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

  /** What somebody has changed. */
  const changesOf = (fields: F) =>
    Object.fromEntries(
      keys
        .filter((key) => !isSame(snapshot.value.original, fields, key))
        .map((key) => [fieldOf(key), fields[fieldOf(key)]]),
    ) as Partial<F>

  /** Sends the form, or its changes alone. Where a success comes back, the record has what was sent. */
  async function save<R extends Envelope | boolean | undefined>(
    send: (fields: F, changes: Partial<F>) => Promise<R>,
  ): Promise<R> {
    follow(true)
    const written = (sent = deepToRaw(form))
    saves++
    try {
      const reply = await send(written, changesOf(written))
      if (reply && !(typeof reply === 'object' && reply.error)) snapshot.value = makeSnapshot(written, keys)
      return reply
    } finally {
      saves--
      follow()
    }
  }

  /** Gives up what was changed. */
  function reset() {
    seen = present(read())
    Object.assign(form, deepToRaw(seen))
    snapshot.value = makeSnapshot(seen, keys)
  }

  return { form, snapshot, isDirty, save, reset }
}
