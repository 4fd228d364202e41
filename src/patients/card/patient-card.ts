import type { InjectionKey } from 'vue'
import { computed, inject, provide } from 'vue'
import { isOpenCase, isOutOfSight } from '@/core/records/cases'
import type { PatientObj } from '@/core/records/patients'
import { pendingCare } from '@/core/records/patients'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'

/** Provides the sections of a card with the patient and the user's permissions. */
export function provideCard(patient: () => PatientObj) {
  const root = useRoot<MainRoot>()
  const routeName = String(root.$route.name)
  const me = computed(() => root.userObj.user_uid)

  const primaryCarer = computed(() => patient().subs.find(({ level }) => level === 'PRIMARY'))
  const myPatient = computed(() => !!primaryCarer.value && primaryCarer.value.user_uid === me.value)
  const mySub = computed(() => patient().subs.find(({ user_uid }) => user_uid === me.value))
  const canEditCard = computed(() => myPatient.value && !patient().locked)
  const cases = computed(() =>
    patient()
      .case_keys.map((key) => root.knownCase(key))
      .filter((one) => one.case_id && !isOutOfSight(one, me.value)),
  )

  const card = {
    patient: computed(patient),
    primaryCarer,
    myPatient,
    mySub,
    pending: computed(() => pendingCare(patient())),
    canEditCard,
    /** The creator can edit the clinical information while no other user has access to the card. */
    canEditClinicalInfo: computed(
      () => canEditCard.value && patient().subs.length === 1 && patient().creator_uid === me.value,
    ),
    isAvailable: computed(() => {
      const { _loadState, level } = patient()
      return _loadState !== 'NOT_FOUND' && !!level && level !== 'REMOVED'
    }),
    cases,
    hasOpenCases: computed(() => myPatient.value && cases.value.some(isOpenCase)),
    /** The card is a screen of its own, not embedded in another one. */
    isOwnScreen: routeName === 'Patient-View',
    /** The cases are shown only on these screens. */
    showsCases: ['Patient-View', 'Team-Shared-Patient'].includes(routeName),
  }
  provide(cardKey, card)
  return card
}

export type PatientCard = ReturnType<typeof provideCard>

const cardKey: InjectionKey<PatientCard> = Symbol('patientCard')

export const useCard = (): PatientCard => inject(cardKey)!
