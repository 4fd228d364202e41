/*
 * Holds the values of a form whose field names, rules and request come from the caller. The inner
 * `save` checks the rules, sends, and reports whether a reply came; `useOwnForm` wraps it, so the
 * `save` handed out also returns to the profile after a success. Both the emptying after a save
 * and `useOwnForm` use the same `reset`.
 */
import { computed, reactive } from 'vue'
import type { Envelope } from '@/core/protocol/envelope'
import { useRoot } from '@/core/root'
import type { FieldState } from '@/shared/forms/form'
import { anyInvalid, passesRules } from '@/shared/forms/form'
import { useSubmit } from '@/shared/forms/submit'
import { useOwnForm } from './own-form'

type Credentials<Field extends string> = Record<Field, string | null>

/** A form that changes the e-mail address or the password, and is emptied after a successful save. */
export function useCredentialsForm<Field extends string>(
  key: string,
  names: Field[],
  {
    rules,
    isDirty,
    send,
  }: {
    rules: (form: Credentials<Field>) => Record<Field, FieldState>
    /** Whether there is a change to save; the current password alone is none. */
    isDirty: (form: Credentials<Field>) => boolean
    send: (form: Record<Field, string>) => Promise<Envelope>
  },
) {
  const root = useRoot()
  const { sending, failed, errors, submit } = useSubmit(key)

  const blank = () => Object.fromEntries(names.map((name) => [name, null])) as Credentials<Field>
  const form = reactive(blank()) as Credentials<Field>
  const fields = computed(() => rules(form))

  function reset() {
    // Writes into the existing object, because callers and the computed rules hold on to it; a new
    // object would leave them with the old values.
    Object.assign(form, blank())
    errors.value = {}
  }

  async function save(): Promise<boolean> {
    const $invalid = anyInvalid(fields.value)
    if (!passesRules(root, { $invalid }, form, names)) return false
    // Sends a copy, so emptying the form cannot alter it. The cast converts nothing: the rules
    // have to refuse null in each field that `send` needs as text.
    const reply = await submit(
      () => send({ ...form } as Record<Field, string>),
      ({ message }) => {
        if (message) root.$toaster.success(message, { keepAlive: true })
        reset()
      },
    )
    return !!reply
  }

  const submitForm = useOwnForm({ isDirty: computed(() => isDirty(form)), save, sending, reset })
  return { form, fields, errors, sending, failed, save: submitForm }
}
