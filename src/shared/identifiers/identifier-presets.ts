/*
 * Holds the ready-made identifiers and selects those that a team can be offered. A preset's type
 * joins a basic type and a name with a colon, as in date:DOB, and this whole text identifies it
 * when presets are excluded. The entries are handed out as the shared objects themselves, so a
 * caller must copy one before changing it.
 */
import type { KnownTeam } from '@/core/records/teams'
import type { IdentifierPreset } from './identifiers'

/** Preset identifiers that teams often ask for. */
export const identifierPresets = {
  DOB: {
    type: 'date:DOB',
    label: 'DOB',
    desc: 'Date of Birth',
    adv: { range: [0, 120], rangeType: 'age', locked: ['rangeType'] },
  },
  GENDER: {
    type: 'select:Gender',
    label: 'Gender',
    adv: { options: ['Male', 'Female', 'Other'], locked: ['options'] },
  },
  MEDICARE_CARD_AU: {
    type: 'text:Medicare Card (AU)',
    label: 'Medicare Card',
    desc: '10 Digits (no spaces)',
    adv: {
      minlength: 10,
      maxlength: 10,
      pattern: '^\\d{10,10}$',
      validationDesc: 'Requires 10 digits',
      locked: ['minlength', 'maxlength', 'pattern'],
    },
  },
  GUEST_PHONE: {
    type: 'phone:Guest Phone',
    label: 'Phone',
    value: { code: '', number: '' },
    single: true,
    editDesc: 'Prefill from login phone',
    adv: { none: true },
  },
  NAME_PATIENT: {
    type: 'name:Name - Patient',
    label: 'Patient Name',
    single: true,
    prefill: true,
    editDescPrefill: 'Pre-filled with Registered User Name',
    adv: { none: true },
  },
  NAME_LOGIN: {
    type: 'name:Name - Registered User',
    label: 'Registered User',
    single: true,
    editDesc: 'Pre-filled with Registered User Name',
    adv: { none: true },
  },
  NAME_GENERIC: {
    type: 'name:Name - Other',
    label: '',
    editDesc: 'For any other name you may like to capture',
    adv: { none: true },
  },
} satisfies Record<string, IdentifierPreset>

/**
 * Both flags may be absent, which counts as not allowed; a call without a team therefore gets the
 * five presets that depend on no flag.
 */
type GuestTeam = Partial<Pick<KnownTeam, 'allow_patient_cases' | 'allow_guest_cases'>>

/** Gives the presets for a team. Which names it can ask for depends on who can create its cases. */
export function identifierPresetsForTeam(
  { allow_patient_cases, allow_guest_cases }: GuestTeam = {},
  except: string[] = [],
): IdentifierPreset[] {
  const { DOB, GENDER, GUEST_PHONE, MEDICARE_CARD_AU, NAME_PATIENT, NAME_LOGIN, NAME_GENERIC } =
    identifierPresets
  // The order here is the order of the offer. For example, a team with patient cases starts with
  // six presets, and excluding date:DOB leaves five with Gender first.
  return [
    DOB,
    GENDER,
    GUEST_PHONE,
    MEDICARE_CARD_AU,
    ...(allow_patient_cases ? [NAME_PATIENT] : []),
    ...(allow_guest_cases ? [NAME_LOGIN] : []),
    NAME_GENERIC,
  ].filter(({ type }) => !except.includes(type))
}
