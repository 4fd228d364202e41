/*
 * Works out whether the name, description and locations of an organisation form are acceptable.
 * `fields` is computed from the form, and `$invalid` is computed from `fields`. `showMissing` sets
 * the one flag that the three fields share, and nothing here sets it back.
 */
import { computed, reactive, ref } from 'vue'
import type { OrgForm } from '@/core/protocol/orgs'
import { anyInvalid, fieldState, isFilled } from '@/shared/forms/form'

/** The fields that all forms about an organisation have. */
export interface OrgBasicsForm extends OrgForm {
  org_name?: string | null
  description?: string | null
  locations?: OrgForm['locations']
}

export const shortestOrgName = 2

/** The rules of `OrgBasics`. Until `showMissing` is called, untouched fields show hints instead of errors. */
export function useOrgBasicsRules(form: OrgBasicsForm) {
  const isChecked = ref(false)
  const fields = computed(() => {
    const { org_name = null, description = null, locations } = form
    // After `showMissing`, null becomes an empty string, so that `fieldState` no longer sees an
    // untouched field.
    const shown = (value: unknown) => (isChecked.value ? (value ?? '') : value)
    return {
      org_name: fieldState(shown(org_name), {
        required: isFilled(org_name),
        minLength: !isFilled(org_name) || org_name!.trim().length >= shortestOrgName,
      }),
      description: fieldState(shown(description), { required: isFilled(description) }),
      locations: fieldState(shown(locations?.length ? locations : null), { required: !!locations?.length }),
    }
  })
  const $invalid = computed(() => anyInvalid(fields.value))
  // `reactive` unwraps the computed values, so callers read `$invalid` without `.value`.
  return reactive({ fields, $invalid, showMissing: () => (isChecked.value = true) })
}

export type OrgBasicsRules = ReturnType<typeof useOrgBasicsRules>
