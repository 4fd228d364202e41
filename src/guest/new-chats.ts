import type { GuestRoot } from './root'

/** Whether the team of the address takes new chats from somebody like this guest. */
export function takesNewChats({ currentTeamPublic: team, userObj }: GuestRoot): boolean {
  if (!userObj.token || team?._loadState !== 'OK') return false
  return !!(userObj.is_patient ? team.allow_patient_cases : team.allow_guest_cases)
}

/** Where this guest starts a chat with the team of the address. */
export const startPathOf = ({ $route, userObj }: GuestRoot): string =>
  `/chat/${encodeURIComponent(String($route.params.team_uid))}/${userObj.is_patient ? 'patient' : 'new'}`
