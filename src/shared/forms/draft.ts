import type { Ref } from 'vue'
import { nextTick, onBeforeUnmount, onMounted, onScopeDispose, ref, watch } from 'vue'
import { persist } from '@/core/persist'
import type { Root } from '@/core/root'
import { useWhen } from '@/core/use-when'
import type { Changes, useRecordForm } from './record-form'
import type { FieldPath } from './snapshot'
import { makeSnapshot } from './snapshot'

/**
 * Keeps unsent input in the browser's storage, obfuscated, until it has been sent. `read` gives null if there
 * is nothing to keep; without a key nothing is stored. Nothing is written after the user who began the draft
 * has signed out.
 */
export function useDraft<T>(key: string | undefined, read: () => T | null) {
  const store = persist.user
  const isSignedIn = () => persist.user.fullKey('') === store.fullKey('')
  let timer: ReturnType<typeof setTimeout> | undefined

  /** The entry as this page has last read or written it. A newer entry of another page is not deleted. */
  let known: string | null = null
  const stored = () => (key ? store.obfuscation.getItem<string | null>(key, null, { raw: true }) : null)

  const forget = () => {
    clearTimeout(timer)
    timer = undefined
    if (key && stored() === known) store.removeItem(key)
  }

  /** Writes only after a change in this page, because another page may have sent the draft. */
  const save = () => {
    if (!timer) return
    clearTimeout(timer)
    timer = undefined
    if (!key || !isSignedIn()) return
    const content = read()
    if (content === null) return forget()
    const text = JSON.stringify(content)
    if (store.obfuscation.setItem(key, text)) known = text
  }

  useWhen('session-ends', save)
  // Saves also when the page is hidden, because phones can stop a hidden page without a further event.
  onMounted(() => {
    window.addEventListener('pagehide', save)
    document.addEventListener('visibilitychange', save)
  })
  onBeforeUnmount(() => {
    window.removeEventListener('pagehide', save)
    document.removeEventListener('visibilitychange', save)
    save()
    clearTimeout(timer)
  })

  return {
    restore(): T | null {
      known = stored()
      return key ? store.obfuscation.getItem<T | null>(key, null) : null
    },
    /** Saves after 500 ms. Further changes do not delay this, so that long typing is saved, too. */
    changed() {
      timer ??= setTimeout(save, 500)
    },
    save,
    forget,
  }
}

/**
 * Keeps the unsaved changes of a record in the browser's storage. A lock reserves the draft for one tab, so
 * that no other tab restores it while the user is still editing. Gives whether the form contains restored
 * changes.
 */
export function useChangesDraft<F extends object>(
  key: string,
  { form, isDirty, unsaved, resume }: ReturnType<typeof useRecordForm<F>>,
): Ref<boolean> {
  const isResumed = ref(false)
  const draft = useDraft<Changes<F>>(key, () => (isDirty.value ? unsaved() : null))
  let isOver = false
  let letGo: (() => void) | undefined

  function hold(lock: unknown) {
    if (!lock || isOver) return
    const left = isDirty.value ? null : draft.restore()
    if (!left && !isDirty.value) return
    if (left) resume(left)
    isResumed.value = !!left
    draft.changed()
    return new Promise<void>((resolve) => (letGo = resolve))
  }
  // Locks are only available with HTTPS.
  const claim = () =>
    navigator.locks ? navigator.locks.request(`draft ${key}`, { ifAvailable: true }, hold) : hold(true)

  void claim()
  watch([form, isDirty], () => (letGo ? draft.changed() : isDirty.value && claim()), { deep: true })
  watch(isDirty, (isLeft) => {
    if (isLeft) return
    isResumed.value = false
    draft.save()
    letGo?.()
    letGo = undefined
  })
  onScopeDispose(() => {
    isOver = true
    letGo?.()
  })

  return isResumed
}

/** Asks before the input is discarded, because the button for it is beside the submit button. */
export const askToDiscard = (root: Root): Promise<boolean> =>
  root.$prompt.yesNo('Discard what you have written?', '', { yesText: 'Discard', destructive: true }).answer

type Fields = Record<string, unknown>

const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

const isEmpty = (value: unknown) =>
  Array.isArray(value) ? !value.length : typeof value === 'string' ? !value.trim() : !value

/**
 * Replaces empty values by those of the blank form, so that spaces or a cleared checkbox do not count as
 * input.
 */
function tidy(value: unknown, blank: unknown): unknown {
  if (isRecord(value) && isRecord(blank))
    return Object.fromEntries(Object.keys(blank).map((name) => [name, tidy(value[name], blank[name])]))
  return isEmpty(value) && isEmpty(blank) ? blank : value
}

/**
 * Keeps the draft of a form that creates a record, from the first change on. The draft contains the fields
 * that `makeBlank` gives. Apply the result of `restore` before the first rendering.
 *
 * A restored draft that the user has not changed yet follows the stored one: when another tab or a late reply
 * has removed it, the form is cleared, so that nothing is sent twice. `begin` applies a draft to the form.
 */
export function useFormDraft<F extends object>(
  key: string | undefined,
  form: F,
  makeBlank: () => Partial<F>,
  begin = (fields: Partial<F>): unknown => Object.assign(form, makeBlank(), fields),
) {
  type Draft = Partial<F> & { draftTimestamp?: number }
  const store = persist.user

  function look() {
    const blank = makeBlank()
    return makeSnapshot(tidy(form, blank) as Partial<F>, Object.keys(blank) as FieldPath<Partial<F>>[])
  }
  const draft = useDraft<Draft>(key, () => {
    const { original, equal } = look()
    return equal(makeBlank()) ? null : { draftTimestamp: Date.now(), ...original }
  })

  let isRestored = false
  function restore(): Partial<F> {
    const { draftTimestamp: _, ...fields } = draft.restore() ?? ({} as Draft)
    isRestored = Object.keys(fields).length > 0
    return fields as Partial<F>
  }

  /** The form as it was opened. */
  let opened: ReturnType<typeof look> | undefined
  let isTouched = false
  const isAsOpened = () => !isTouched && (!opened || opened.equal(look().original))
  onMounted(() => nextTick(() => (opened = look())))
  watch(
    form,
    () => {
      if (isAsOpened()) return
      isTouched = true
      draft.changed()
    },
    { deep: true },
  )

  let isTelling = false
  function follow() {
    if (isTelling) return
    if (!isAsOpened()) {
      if (!store.getItem(key!)) draft.changed()
    } else if (isRestored) {
      begin(restore())
      opened = look()
    }
  }
  if (key) {
    store.on(key, follow)
    onScopeDispose(() => store.off(key, follow))
  }

  /** Informs other forms of this page, because the browser sends storage events only to other tabs. */
  function tell() {
    if (!key) return
    isTelling = true
    window.dispatchEvent(new StorageEvent('storage', { key: store.fullKey(key) }))
    isTelling = false
  }

  return {
    restore,
    isBlank: () => look().equal(makeBlank()),
    forget() {
      draft.forget()
      tell()
    },
    /** Saves at once, also after the user has left the form. */
    keep() {
      draft.changed()
      draft.save()
      tell()
    },
  }
}
