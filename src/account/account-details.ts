import { computed, reactive, ref } from 'vue'
import type { PhoneValue } from '@/core/records/identifiers'
import type { OwnUser } from '@/core/records/own-user'
import { useRoot } from '@/core/root'
import type { ChosenWork } from '@/shared/forms/fields/professions'
import { anyInvalid, fieldState, isFilled, tellErrors } from '@/shared/forms/form'
import { phone } from '@/shared/forms/fields/phone-rule'

/** The user's name, profession and phone, as forms edit them. */
export interface AccountDetails {
  title_name: string | null
  first_name: string | null
  last_name: string | null
  /** ISO 3166 alpha-2. */
  country: string | null
  profession: ChosenWork | null
  specialty: ChosenWork | null
  mobile_phone_obj: { code: string | null; number: string | null }
  post_code: string | null
  license_number: string | null
}

export const blankDetails = (): AccountDetails => ({
  title_name: null,
  first_name: null,
  last_name: null,
  country: null,
  profession: null,
  specialty: null,
  mobile_phone_obj: { code: null, number: null },
  post_code: null,
  license_number: null,
})

/** Gives the user's record as form values, or null before the record has arrived. */
export function detailsOf(user: OwnUser): Partial<AccountDetails> | null {
  if (!user.fullName) return null
  const { mobile_phone_obj: phone, ...rest } = user
  const known = Object.entries(rest).filter(([field]) => field in blankDetails())
  const { code = user.country ?? null, number = null } = phone ?? {}
  return { ...Object.fromEntries(known), mobile_phone_obj: { ...phone, code, number } }
}

const labelOf = (work: ChosenWork | null) => work?.label?.toLowerCase() ?? ''

export const isDoctor = ({ profession }: AccountDetails): boolean =>
  ['medical practitioner', 'medical doctor'].includes(labelOf(profession))

const fieldStates = (form: AccountDetails, hasSpecialty: boolean, isChecked = false) => {
  const { code, number } = form.mobile_phone_obj
  const isLicensed = !!form.profession?.license_required
  const state = (value: unknown, rules: Record<string, boolean>) =>
    fieldState(isChecked ? (value ?? '') : value, rules)
  const filled = (value: string | null | undefined, isNeeded = true) =>
    state(value ?? null, { required: !isNeeded || isFilled(value) })
  return {
    first_name: filled(form.first_name),
    last_name: filled(form.last_name),
    country: filled(form.country),
    profession: filled(form.profession?.label),
    specialty: filled(form.specialty?.label, hasSpecialty),
    phoneCountry: state(code, { required: !number?.trim() || !phone(number) || !!code }),
    phoneNumber: state(number, { phone: phone(number) }),
    post_code: filled(form.post_code, isLicensed),
    license_number: filled(form.license_number, isLicensed),
  }
}

/** Whether all details are filled in that the account set-up requires. */
export const areDetailsComplete = (details: AccountDetails): boolean =>
  !anyInvalid(fieldStates(details, isDoctor(details)))

/**
 * The rules of `AccountDetailFields`. Forms differ in which professions need a specialty. Until `check` is
 * called, untouched fields show hints instead of errors.
 */
export function useDetailRules(form: AccountDetails, needsSpecialty: () => boolean = () => isDoctor(form)) {
  const root = useRoot()
  const isChecked = ref(false)
  const needsLicence = computed(() => !!form.profession?.license_required)
  const hasSpecialty = computed(() => !!form.profession?.label && needsSpecialty())
  const fields = computed(() => fieldStates(form, hasSpecialty.value, isChecked.value))
  const $invalid = computed(() => anyInvalid(fields.value))

  /** Whether the form may be sent; otherwise shows an error message. */
  function check(): boolean {
    isChecked.value = true
    if ($invalid.value) tellErrors(root)
    return !$invalid.value
  }

  return reactive({ fields, $invalid, needsLicence, hasSpecialty, check })
}

export type DetailRules = ReturnType<typeof useDetailRules>

/** Professions without a licence number and without a specialty. */
const notClinical = [
  'administrative officer',
  'administrative staff',
  'medical student',
  'research assistant',
  'research scientist',
]

/** Gives the changes with country, profession and specialty, by which the server checks the rest. */
export function changedDetails<F extends AccountDetails>(form: F, changes: Partial<F>): Partial<F> {
  const { country, profession, specialty } = form
  return { country, profession, ...(specialty && { specialty }), ...changes }
}

/** Converts the form to the server's format. */
export function toProfile<F extends Partial<AccountDetails>>(form: F): Partial<OwnUser> {
  const profile = { ...form }
  if (profile.title_name === 'No Title') profile.title_name = null
  if (form.profession && notClinical.includes(labelOf(form.profession)))
    Object.assign(profile, { specialty: { id: null, label: null }, license_number: null })
  return profile as Partial<OwnUser> & { mobile_phone_obj?: PhoneValue }
}
