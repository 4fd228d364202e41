import { computed, reactive, shallowRef, watch } from 'vue'
import { deepToRaw } from '@/core/plain'
import type { Envelope } from '@/core/protocol/envelope'
import type { FieldPath } from './snapshot'
import { makeSnapshot } from './snapshot'

/** Joins what the form and the record have made of a list since `before`. */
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
 * The fields of a form, as its own copy of a record. Untouched fields follow the record; a touched one stays as it is
 * and replaces what the record has got since. Only lists with a `merge` take that in when they are saved.
 *
 * `read` gives the fields as the record has them, or nothing while it has not arrived. Keys like "profession.id" say by
 * what a field is compared. Fields that only make sense together are touched together.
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
  let isSaving = false
  /** The record when the form last looked: after a save it may still be the old one. */
  let seen = deepToRaw(blank)
  /** The server may have taken it, although it did not say so: then it is no news. */
  let unheard: F | undefined

  /** What the record does not have stays blank. */
  function present(): F | undefined {
    const record = read()
    if (!record) return undefined
    const known = Object.entries(record).filter(([, value]) => value !== undefined)
    return deepToRaw({ ...blank, ...Object.fromEntries(known) })
  }

  function touched(): (keyof F & string)[] {
    const fields = keys.filter((key) => !isSame(snapshot.value.original, form, key)).map(fieldOf)
    const others = together.filter((group) => group.some((field) => fields.includes(field as never)))
    return [...fields, ...(others.flat() as typeof fields)]
  }

  function follow() {
    const now = present()
    if (!now || isSaving) return
    const fields = touched()
    const saved = { ...snapshot.value.original }
    for (const field of keys.map(fieldOf)) {
      const stays = fields.includes(field) && !isSame(form, now, field)
      if (stays || isSame(seen, now, field)) continue
      form[field] = deepToRaw(now[field])
      saved[field] = seen[field] = now[field]
    }
    snapshot.value = makeSnapshot(saved, keys)
  }
  watch(read, follow, { deep: true, immediate: true })

  /** What the record has got in a touched field since the form took it over, unless it comes from this form. */
  function news<K extends keyof F & string>(field: K): F[K] | undefined {
    const now = present()
    const isKnown = (one?: F) => !!one && asKept(one[field]) === asKept(now?.[field])
    const isNews = touched().includes(field) && ![snapshot.value.original, unheard, form].some(isKnown)
    return isNews ? now?.[field] : undefined
  }

  const pick = (from: F, fields: (keyof F)[]) =>
    Object.fromEntries(fields.map((field) => [field, from[field]])) as Partial<F>

  /** Sends the form, or its changes alone. */
  async function save<R extends Envelope | boolean | undefined>(
    send: (fields: F, changes: Partial<F>) => Promise<R>,
  ): Promise<R> {
    follow()
    const now = present()
    for (const field of now ? touched() : [])
      if (merge[field] && !(unheard && isSame(unheard, now!, field)))
        form[field] = merge[field](snapshot.value.original[field], deepToRaw(form[field]), now![field])
    const written = (unheard = deepToRaw(form))
    isSaving = true
    try {
      const reply = await send(written, pick(written, touched()))
      if (reply && !(typeof reply === 'object' && reply.error)) {
        snapshot.value = makeSnapshot(written, keys)
        unheard = undefined
      }
      return reply
    } finally {
      isSaving = false
      follow()
    }
  }

  /** What a lost page leaves to the next one. */
  function unsaved(): Changes<F> {
    const fields = touched()
    return { before: pick(snapshot.value.original, fields), mine: pick(form, fields) }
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
    seen = present() ?? deepToRaw(blank)
    Object.assign(form, deepToRaw(seen))
    snapshot.value = makeSnapshot(form, keys)
  }

  return { form, snapshot, isDirty, news, save, reset, unsaved, resume }
}
