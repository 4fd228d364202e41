import type { Ref } from 'vue'
import { nextTick, onBeforeUnmount, onMounted, onScopeDispose, ref, watch } from 'vue'
import { persist } from '@/core/persist'
import type { Root } from '@/core/root'
import { useWhen } from '@/core/use-when'
import type { Changes, useRecordForm } from './record-form'
import type { FieldPath } from './snapshot'
import { makeSnapshot } from './snapshot'

/**
 * What somebody is writing waits in the browser, scrambled, until it has been sent. `read` gives nothing when
 * there is nothing to keep; without a key nothing is ever kept. A draft belongs to the user who began it:
 * nothing is written after they have signed out.
 */
export function useDraft<T>(key: string | undefined, read: () => T | null) {
  const store = persist.user
  const isSignedIn = () => persist.user.fullKey('') === store.fullKey('')
  let timer: ReturnType<typeof setTimeout> | undefined

  /** The entry as this page has written or found it: what another page keeps there is not to be removed from here. */
  let known: string | null = null
  const stored = () => (key ? store.obfuscation.getItem<string | null>(key, null, { raw: true }) : null)

  const forget = () => {
    clearTimeout(timer)
    timer = undefined
    if (key && stored() === known) store.removeItem(key)
  }

  /** Writes only what was changed here: another page may have sent the text meanwhile. */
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
  // A phone that is put away may stop the page for good, and says only that it is hidden.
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
    /** Also whoever writes without a pause loses no more than the last words when the battery dies. */
    changed() {
      timer ??= setTimeout(save, 500)
    },
    save,
    forget,
  }
}

/**
 * The changes of a record wait in the browser, too, until they are saved or given up. The tab in which they are made
 * keeps them alone: what is still being written must not go on in another. Gives whether they come from a lost page.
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
  // Pages that came over plain HTTP have no locks.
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

/** "Reset" stands beside the button that sends. */
export const askToDiscard = (root: Root): Promise<boolean> =>
  root.$prompt.yesNo('Discard what you have written?', '', { yesText: 'Discard', destructive: true }).answer

type Fields = Record<string, unknown>

const isRecord = (value: unknown): value is Fields =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

const isEmpty = (value: unknown) =>
  Array.isArray(value) ? !value.length : typeof value === 'string' ? !value.trim() : !value

/** What is as empty as in the blank form counts as blank: spaces, a box that was ticked and unticked. */
function tidy(value: unknown, blank: unknown): unknown {
  if (isRecord(value) && isRecord(blank))
    return Object.fromEntries(Object.keys(blank).map((name) => [name, tidy(value[name], blank[name])]))
  return isEmpty(value) && isEmpty(blank) ? blank : value
}

/**
 * Keeps the draft of a form that creates something, from the first change after the form has opened. It holds
 * the fields that `makeBlank` gives. Lay what `restore` gives over the form before it is first drawn.
 *
 * A form that shows a draft follows it until somebody writes there: what has been sent from another tab, or by an
 * answer that came after its user had left the form and returned, does not wait to be sent again. `begin` lays a
 * draft over the form.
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

  /** Other forms of this page hear of it as those of other tabs do. */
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
    /** At once, also when the user has left the form meanwhile. */
    keep() {
      draft.changed()
      draft.save()
      tell()
    },
  }
}
