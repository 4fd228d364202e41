import { v4 as uuid } from 'uuid'
import { computed, reactive } from 'vue'
import type { PhoneValue } from '@/core/records/identifiers'
import type { KnownUser } from '@/core/records/people'
import { anyInvalid, fieldState, isEmail, isFilled } from '@/shared/forms/form'
import { phone } from '@/shared/forms/fields/phone-rule'

/** Manages the form for a recipient outside the network. */
export function useCustomRecipient() {
  const user_uid = uuid()
  const form = reactive({
    title_name: null as string | null,
    first_name: null as string | null,
    last_name: null as string | null,
    email: null as string | null,
    mobile_phone_obj: { code: null, number: '' } as PhoneValue,
  })
  const number = computed(() => form.mobile_phone_obj.number.trim())

  const rules = computed(() => ({
    first_name: fieldState(form.first_name, { required: isFilled(form.first_name) }),
    email: fieldState(form.email, {
      required: !!number.value || isFilled(form.email),
      email: isEmail(form.email),
    }),
    mobile: fieldState(number.value || null, {
      phone: phone(number.value),
      required: !number.value || !!form.mobile_phone_obj.code,
    }),
  }))

  const record = computed((): Partial<KnownUser> & { user_uid: string } => {
    const names = {
      title_name: form.title_name === 'No Title' ? '' : (form.title_name ?? ''),
      first_name: form.first_name?.trim() ?? '',
      last_name: form.last_name?.trim() ?? '',
    }
    const email = form.email?.trim() ?? null
    const mobile_phone_obj = { ...form.mobile_phone_obj }
    return {
      user_uid,
      // Left empty, because the store builds the full name from the first and last names.
      fullName: '',
      ...names,
      transient: { type: 'CUSTOM_RECIPIENT', ...names, email, mobile_phone_obj },
    }
  })

  return {
    user_uid,
    form,
    rules,
    record,
    /** No field has been filled in, except perhaps the country code. */
    isEmpty: computed(
      () => ![form.first_name, form.last_name, form.email, number.value].some((text) => text?.trim()),
    ),
    isReachable: computed(() => !rules.value.email.$invalid && !rules.value.mobile.$invalid),
    isValid: computed(() => !anyInvalid(rules.value)),
  }
}

export type CustomRecipient = ReturnType<typeof useCustomRecipient>
