import { useRegle } from '@regle/core'
import { email, required, requiredIf } from '@regle/rules'
import { v4 as uuid } from 'uuid'
import { computed, reactive } from 'vue'
import type { PhoneValue } from '@/core/records/identifiers'
import type { KnownUser } from '@/core/records/people'
import { phone } from '@/shared/forms/fields/phone-rule'

/** Somebody outside the network, as a user enters them. */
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

  const { r$ } = useRegle(form, {
    first_name: { required },
    email: { email, required: requiredIf(() => !number.value) },
  })
  const mobileState = computed(() => {
    const isPhone = phone(number.value)
    const hasCountry = !number.value || !!form.mobile_phone_obj.code
    return {
      $value: number.value || null,
      $invalid: !isPhone || !hasCountry,
      $rules: { phone: { $valid: isPhone }, required: { $valid: hasCountry } },
    }
  })

  const record = computed((): Partial<KnownUser> & { user_uid: string } => {
    const names = {
      title_name: form.title_name === 'No Title' ? '' : (form.title_name ?? ''),
      first_name: form.first_name?.trim() ?? '',
      last_name: form.last_name?.trim() ?? '',
    }
    const { email, mobile_phone_obj } = form
    return {
      user_uid,
      // The store joins the names once there is a first one.
      fullName: '',
      ...names,
      transient: { type: 'CUSTOM_RECIPIENT', ...names, email, mobile_phone_obj: { ...mobile_phone_obj } },
    }
  })

  return {
    user_uid,
    form,
    rules: r$,
    mobileState,
    record,
    isReachable: computed(() => !r$.email.$invalid && !mobileState.value.$invalid),
    isValid: computed(() => !r$.$invalid && !mobileState.value.$invalid),
  }
}

export type CustomRecipient = ReturnType<typeof useCustomRecipient>
