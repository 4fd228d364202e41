import type { CaseRecord } from '@/core/records/cases'
import type { PatientObj } from '@/core/records/patients'

export type CaseStateTagType = 'priority' | 'guest' | 'outbound' | 'unclaimed' | 'claimed' | 'closed'

/** A tag that follows from the record of a case. */
export interface CaseStateTag {
  text: string
  icon?: string
  /** Shows the icon in a solid block. */
  hasCap?: boolean
  classes: (string | null | undefined | false)[]
}

const priorityIcons = { NORMAL: 'icon-bell', HIGH: 'icon-alert-circle', URGENT: 'icon-alert' }

/** Gives nothing when the case is not in the state that the type names. */
export function caseStateTag(
  type: CaseStateTagType | '',
  {
    case_type,
    original_case_type,
    priority,
    claimed_by,
    state,
  }: Pick<CaseRecord, 'case_type' | 'original_case_type' | 'priority' | 'claimed_by' | 'state'>,
  withPriority: boolean,
): CaseStateTag | undefined {
  const color = withPriority && priority
  const guestType = [case_type, original_case_type].find((one) => one?.includes('GUEST'))
  const guest = guestType?.includes('PATIENT') ? 'PATIENT' : 'GUEST'
  const isOpen = state === 'OPEN'
  switch (type) {
    case 'priority':
      return priority
        ? { text: priority, icon: priorityIcons[priority], hasCap: true, classes: [priority] }
        : undefined
    case 'guest':
      return guestType
        ? {
            text: guest,
            icon: 'icon-single-message',
            classes: [
              color || 'NORMAL',
              '--line',
              case_type !== original_case_type && `--other-${guest.toLowerCase()}`,
            ],
          }
        : undefined
    case 'outbound':
      return case_type?.includes('OUTBOUND')
        ? { text: 'SENT', icon: 'icon-new-message', classes: [] }
        : undefined
    case 'unclaimed':
      return isOpen && !claimed_by ? { text: 'UNCLAIMED', classes: [color] } : undefined
    case 'claimed':
      return isOpen && claimed_by ? { text: 'CLAIMED', classes: [] } : undefined
    case 'closed':
      return state === 'CLOSED' ? { text: 'CLOSED', classes: [state] } : undefined
    default:
      return undefined
  }
}

const stateTypes = ['priority', 'guest', 'unclaimed', 'claimed', 'closed'] as const

/** Gives the tag types that apply to a case. An open case is shown as unclaimed only in its team's chat. */
export const caseStates = (caseObj: CaseRecord, isTeamChat: boolean) =>
  stateTypes.filter((type) => {
    if (type === 'priority') return caseObj.priority === 'HIGH' || caseObj.priority === 'URGENT'
    if (type === 'unclaimed' && !isTeamChat) return false
    return !!caseStateTag(type, caseObj, false)
  })

export const patientTag = (
  { fullName }: Pick<PatientObj, 'fullName'>,
  priority: CaseRecord['priority'] | false = false,
): CaseStateTag => ({
  text: fullName || 'Patient',
  icon: 'icon-patient',
  classes: [priority || 'NORMAL', '--line'],
})
