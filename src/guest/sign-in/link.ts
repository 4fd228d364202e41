import type { GuestRoot } from '../root'

/** Gives the kind of guest that the link is for, and the kind that its team accepts. */
export function linkOf({ currentTeamPublic: team, $route }: GuestRoot) {
  const { group_uid } = $route.params
  const guest = team?._teamTypes.guest || 'g'
  const patient = team?._teamTypes.patient || 'p'
  const teamType = team?._teamType ?? ''
  const byPath: Record<string, string> = { new: guest, patient }
  const loginType = team?._loginType || (teamType ? '' : (byPath[String(group_uid)] ?? ''))
  const isOutbound = !!team?._caseType.includes('OUTBOUND')
  return {
    teamType,
    loginType,
    typeNames: { [guest]: 'Referrer Orvane', [patient]: 'Patient Orvane' },
    isForGuests: loginType === guest,
    isForPatients: loginType === patient,
    /** The link belongs to a case that the team has sent to a guest. */
    isOutbound,
    /** The token stands for the guest's contact, which the page knows only in part. */
    isLocked: isOutbound && !!team?.caseContact && !!$route.query.guest_outbound_token,
    /** The path for the kind of guests that the team accepts. */
    supportedPath: `/chat/${team?.team_uid}/${teamType === 'PATIENT_CASES' ? 'patient' : 'new'}`,
  }
}
