import { computed, reactive, shallowRef, watch } from 'vue'
import { deepToRaw } from '@/core/plain'
import type { Envelope } from '@/core/protocol/envelope'
import type { FieldPath } from './snapshot'
import { makeSnapshot } from './snapshot'

/** Merges the changes of the form and the record since `before`, by field. */
export type Merge<F> = {
  [Field in keyof F]?: (before: F[Field], mine: F[Field], theirs: F[Field]) => F[Field]
}

/** Changed fields with their previous and current values. */
export interface Changes<F> {
  before: Partial<F>
  mine: Partial<F>
}

/** Normalises a text as the server does, which can trim it and store null for an empty one. */
const asKept = (value: unknown) => (typeof value === 'string' ? value.trim() : value) || null

/**
 * Manages the fields of a form as a copy of a record. Unchanged fields follow the record. Changed fields keep
 * the user's value, which overwrites newer values of the record when it is saved, unless the field has a
 * `merge` function.
 *
 * `read` gives the fields of the record, or null while it is loading. Keys like "profession.id" define by
 * which property a field is compared. Fields in one group of `together` count as changed together.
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
  /** The values with which the form is compared: the record, or what was last saved. */
  const snapshot = shallowRef(makeSnapshot(form, keys))
  const isDirty = computed(() => !snapshot.value.equal(form))
  let isSaving = false
  /** The record at the last update, because it can still be the old one after a save. */
  let seen = deepToRaw(blank)
  /** The last sent values without a confirmation. The server may have saved them, so `news` ignores them. */
  let unheard: F | undefined

  /** Gives the current record, with blank values for missing fields. */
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

  /** Gives the new value of a changed field if the record was changed elsewhere in the meantime. */
  function news<K extends keyof F & string>(field: K): F[K] | undefined {
    const now = present()
    const isKnown = (one?: F) => !!one && asKept(one[field]) === asKept(now?.[field])
    const isNews = touched().includes(field) && ![snapshot.value.original, unheard, form].some(isKnown)
    return isNews ? now?.[field] : undefined
  }

  const pick = (from: F, fields: (keyof F)[]) =>
    Object.fromEntries(fields.map((field) => [field, from[field]])) as Partial<F>

  /** Saves the form. `send` gets all fields and the changed ones. */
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

  /** Gives the unsaved changes for a draft. */
  function unsaved(): Changes<F> {
    const fields = touched()
    return { before: pick(snapshot.value.original, fields), mine: pick(form, fields) }
  }

  /** Restores unsaved changes from a draft. */
  function resume({ before, mine }: Changes<F>) {
    seen = { ...seen, ...before }
    snapshot.value = makeSnapshot({ ...snapshot.value.original, ...before }, keys)
    Object.assign(form, mine)
    follow()
  }

  /** Discards the changes. */
  function reset() {
    seen = present() ?? deepToRaw(blank)
    Object.assign(form, deepToRaw(seen))
    snapshot.value = makeSnapshot(form, keys)
  }

  return { form, snapshot, isDirty, news, save, reset, unsaved, resume }
}
