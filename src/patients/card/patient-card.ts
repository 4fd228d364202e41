import type { InjectionKey } from 'vue'
import { computed, inject, provide } from 'vue'
import { isOpenCase, isOutOfSight } from '@/core/records/cases'
import type { PatientObj } from '@/core/records/patients'
import { pendingCare } from '@/core/records/patients'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'

/** What the sections of one card share: the patient, who looks at it, and what they may do. */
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
    /** While nobody else sees the card, its maker writes the clinical information in place. */
    canEditClinicalInfo: computed(
      () => canEditCard.value && patient().subs.length === 1 && patient().creator_uid === me.value,
    ),
    isAvailable: computed(() => {
      const { _loadState, level } = patient()
      return _loadState !== 'NOT_FOUND' && !!level && level !== 'REMOVED'
    }),
    cases,
    hasOpenCases: computed(() => myPatient.value && cases.value.some(isOpenCase)),
    /** The card is the screen, not part of another one. */
    isOwnScreen: routeName === 'Patient-View',
    /** Beside a case, its own card says enough. */
    showsCases: ['Patient-View', 'Team-Shared-Patient'].includes(routeName),
  }
  provide(cardKey, card)
  return card
}

export type PatientCard = ReturnType<typeof provideCard>

const cardKey: InjectionKey<PatientCard> = Symbol('patientCard')

export const useCard = (): PatientCard => inject(cardKey)!
