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
  /** Key of the request for the page's loader. */
  loadingKey?: string
  /** Gives the fields of the record; null while it is loading. Without `read`, the form creates a record. */
  read?: () => Partial<F> | null
  /** Storage key for the draft of a new record. `drafted` gives the blank fields that the draft contains. */
  draftKey?: string
  drafted?: () => Partial<F>
  merge?: Merge<F>
  together?: (keyof F)[][]
  /** Whether the form can be sent; shows the errors otherwise. */
  check: () => boolean
  send: (fields: F, changes: Partial<F>) => Promise<Envelope>
}

/** Manages the form for a new or existing team or organisation. */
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

  /** False if the record no longer exists, because its changes cannot be saved. */
  const isDirty = computed(() => !!read?.() && record.isDirty.value)

  /** Clears the form for the next new record. */
  function startAgain() {
    reset()
    draft.forget()
  }

  /** Saves the form. Rejected changes stay in it. */
  const save = async () =>
    check()
      ? submit(
          () => record.save(send),
          () => read || startAgain(),
        )
      : undefined
  const ask = read && useSaveQuestion({ isDirty, sending, reset, save: async () => !!(await save()) })
  // Warns if the form is closed with unsaved changes because the user has lost access. A user who leaves the
  // page has already been asked.
  onBeforeUnmount(() => {
    if (isDirty.value && root.userObj.token)
      root.$toaster.warn('You can no longer change this. Your changes were not saved.', { keepAlive: true })
  })

  /** Whether the form may be replaced; asks about unsaved changes. */
  const mayLeave = async () => !isDirty.value || !ask || ask()

  return { form, snapshot, restored, isDirty, sending, failed, errors, save, reset, mayLeave }
}
