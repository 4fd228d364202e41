import { computed } from 'vue'
import type { Identifier } from '@/core/records/identifiers'
import type { PatientObj } from '@/core/records/patients'
import type { Root } from '@/core/root'
import { anyInvalid, fieldState, isFilled, passesRules, trimValues } from '@/shared/forms/form'
import { phone } from '@/shared/forms/fields/phone-rule'
import { withoutTags } from '@/threads/text/message-text'

/** The fields of a patient that users can edit. */
export type PatientForm = Pick<
  PatientObj,
  | 'dob'
  | 'gender'
  | 'contact_phone'
  | 'mobile_phone'
  | 'work_phone'
  | 'address_street'
  | 'suburbPostcode'
  | 'medicalLocation'
  | 'clinical_info'
  | 'provider'
> & {
  first_name: string | null
  last_name: string | null
  patient_id: string | null
  identifiers: Identifier[]
}

export const blankIdentifier = (): Identifier => ({ label: '', value: '' })

export const blankPatient = (): PatientForm => ({
  first_name: null,
  last_name: null,
  dob: null,
  gender: null,
  contact_phone: null,
  mobile_phone: null,
  work_phone: null,
  address_street: null,
  suburbPostcode: null,
  medicalLocation: null,
  clinical_info: null,
  patient_id: null,
  provider: null,
  identifiers: [blankIdentifier()],
})

const isBlank = (text: unknown) => !String(text ?? '').trim()

/** Whether an identifier has a value but no label. */
export const lacksLabel = ({ label, value }: Identifier): boolean => isBlank(label) && !isBlank(value)

export function usePatientRules(form: PatientForm) {
  const phoneState = (field: PhoneField) => fieldState(form[field], { phone: phone(form[field]) })
  return computed(() => {
    const isNamed = isFilled(form.first_name) || isFilled(form.last_name)
    return {
      first_name: fieldState(form.first_name, { required: isNamed }),
      last_name: fieldState(form.last_name, { required: isNamed }),
      contact_phone: phoneState('contact_phone'),
      mobile_phone: phoneState('mobile_phone'),
      work_phone: phoneState('work_phone'),
    }
  })
}

export type PhoneField = 'contact_phone' | 'mobile_phone' | 'work_phone'
export type PatientRules = ReturnType<typeof usePatientRules>['value']

/** Whether the form can be sent. Also trims and normalises the names. */
export function isComplete(
  root: Root,
  rules: PatientRules,
  form: PatientForm,
  fields: { hasWrongDate(): boolean } | null,
): boolean {
  const isWrong = anyInvalid(rules) || form.identifiers.some(lacksLabel) || !!fields?.hasWrongDate()
  trimValues(form, ['first_name', 'last_name'])
  return passesRules(root, { $invalid: isWrong }, form, ['first_name', 'last_name'])
}

/** Gives the identifiers that have a label, without HTML tags, because other systems print them. */
const writtenIdentifiers = (identifiers: Identifier[]): Identifier[] =>
  identifiers
    .filter(({ label }) => !isBlank(label))
    .map((one) => ({
      ...one,
      label: withoutTags(String(one.label)),
      value: typeof one.value === 'string' ? withoutTags(one.value) : (one.value ?? ''),
    }))

/** Converts fields of the form to the server's format. */
export const toRecord = ({ identifiers, ...fields }: Partial<PatientForm>): Partial<PatientObj> => ({
  ...(fields as Partial<PatientObj>),
  ...(identifiers && { identifiers: writtenIdentifiers(identifiers) }),
})
