import { computed, toValue } from 'vue'
import type { MaybeRefOrGetter } from 'vue'
import type { CaseRecord } from '@/core/records/cases'
import { useRoot } from '@/core/root'

/** Screens on which the creator of a case cannot mention other users. */
const withoutMentions = ['GuestCaseThread', 'Case-View']

type ShownCase = MaybeRefOrGetter<CaseRecord | null | undefined>

/** What the user may do with the case on screen; empty until the case has loaded. */
export function useCaseConditions(caseObj: ShownCase) {
  const root = useRoot()
  const caseConditions = computed(() => {
    const shown = toValue(caseObj)
    return shown?.date_created ? root.getCaseConditions(shown, root.$route.params.team_uid as string) : {}
  })
  return { caseConditions }
}

/** Whom the user writes to in the thread of a case, and the placeholder of the composer. */
export function useCaseChatContext(caseObj: ShownCase) {
  const root = useRoot()
  const { isGuestApp } = root.config
  const teams = computed(() => toValue(caseObj)?.teams_with_access ?? [])

  const chatWithEntity = computed(() => {
    const { user_uid, claimed_by } = toValue(caseObj) ?? {}
    const [team] = teams.value
    if (team && !claimed_by && (isGuestApp || root.$route.path.startsWith('/cases')))
      return { team_uid: teams.value.length === 1 && team }
    const other = claimed_by && user_uid === root.userObj.user_uid ? claimed_by : user_uid
    return root.knownUser(other)
  })

  /** The placeholder's name for a case of the user's own: outbound cases are read by a guest or a patient. */
  const self = computed(() => {
    const case_type = toValue(caseObj)?.case_type ?? ''
    if (!case_type.includes('OUTBOUND')) return 'Yourself'
    return case_type.includes('PATIENT') ? 'Patient' : 'Guest'
  })

  const chatWithPlaceholder = computed(() => {
    const entity = chatWithEntity.value
    const name =
      'team_uid' in entity
        ? !isGuestApp && teams.value.length > 1
          ? 'Teams'
          : 'Team'
        : entity.user_uid === root.userObj.user_uid
          ? self.value
          : (entity.first_name ?? '')
    return `Message ${name}...${withoutMentions.includes(String(root.$route.name)) ? '' : ' use @ to mention'}`
  })

  return { chatWithEntity, chatWithPlaceholder }
}
