import { computed, toValue } from 'vue'
import type { MaybeRefOrGetter } from 'vue'
import type { CaseRecord } from '@/core/records/cases'
import { useRoot } from '@/core/root'

/** Whoever brings a case can't call others to it. */
const withoutMentions = ['GuestCaseThread', 'Case-View']

type ShownCase = MaybeRefOrGetter<CaseRecord | null | undefined>

/** What the user may do with the case on screen: nothing until it has arrived. */
export function useCaseConditions(caseObj: ShownCase) {
  const root = useRoot()
  const caseConditions = computed(() => {
    const shown = toValue(caseObj)
    return shown?.date_created ? root.getCaseConditions(shown, root.$route.params.team_uid as string) : {}
  })
  return { caseConditions }
}

/** Whom the user writes to in the thread of a case, and what its empty field says. */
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

  /** Whoever has written to a guest has them in front of them, who reads all of it. */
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
