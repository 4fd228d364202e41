import { computed, onBeforeUnmount } from 'vue'
import type { Envelope } from '@/core/protocol/envelope'
import { useRoot } from '@/core/root'
import { useFormDraft } from '../draft'
import type { Merge } from '../record-form'
import { useRecordForm } from '../record-form'
import { useSaveQuestion } from '../save-question'
import type { FieldPath } from '../snapshot'
import { useSubmit } from '../submit'

export interface SettingsFormOptions<F extends object> {
  makeBlank: () => F
  /** Of the page's loader. */
  loadingKey?: string
  /** What the record has, or nothing until it is there. Without `read` the form makes a new record. */
  read?: () => Partial<F> | null
  /** The name under which a new record waits until it is sent, and what is kept of it. */
  draftKey?: string
  drafted?: () => Partial<F>
  merge?: Merge<F>
  together?: (keyof F)[][]
  /** Whether the form may be sent; otherwise the user has been told. */
  check: () => boolean
  send: (fields: F, changes: Partial<F>) => Promise<Envelope>
}

/** The form that makes or changes a team or an organisation. */
export function useSettingsForm<F extends object>(options: SettingsFormOptions<F>) {
  const { makeBlank, read, drafted = makeBlank, check, send } = options
  const root = useRoot()
  const { sending, failed, errors, submit } = useSubmit(options.loadingKey)
  const keys = Object.keys(makeBlank()) as FieldPath<F>[]
  const record = useRecordForm(makeBlank(), read, keys, options.merge, options.together)
  const { form, snapshot, reset } = record

  const draft = useFormDraft(read ? undefined : options.draftKey, form, drafted)
  const restored = draft.restore()
  Object.assign(form, restored)

  /** A record that is gone takes no changes. */
  const isDirty = computed(() => !!read?.() && record.isDirty.value)

  /** For the next new record. */
  function startAgain() {
    reset()
    draft.forget()
  }

  /** What the server refuses stays as it is written. */
  const save = async () =>
    check()
      ? submit(
          () => record.save(send),
          () => read || startAgain(),
        )
      : undefined
  const ask = read && useSaveQuestion({ isDirty, sending, reset, save: async () => !!(await save()) })
  // Whoever leaves by themselves has been asked.
  onBeforeUnmount(() => {
    if (isDirty.value && root.userObj.token)
      root.$toaster.warn('You can no longer change this. Your changes were not saved.', { keepAlive: true })
  })

  /** Whether something else may take the place of the form. */
  const mayLeave = async () => !isDirty.value || !ask || ask()

  return { form, snapshot, restored, isDirty, sending, failed, errors, save, reset, mayLeave }
}
