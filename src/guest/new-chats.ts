import type { RouteLocationNormalized } from 'vue-router'
import type { GuestRoot } from './root'

/** Whether the team of the address takes new chats from this kind of guest. */
export function takesNewChats({ currentTeamPublic: team, userObj }: GuestRoot): boolean {
  // `is_patient` is undefined until the profile has loaded.
  if (!userObj.token || userObj.is_patient === undefined || team?._loadState !== 'OK') return false
  return !!(userObj.is_patient ? team.allow_patient_cases : team.allow_guest_cases)
}

/** Whether the address starts a new chat instead of opening one. */
export const isStartOf = ({ params }: RouteLocationNormalized): boolean =>
  params.group_uid === 'new' || params.group_uid === 'patient'

/** Gives the path where this guest starts a chat with the team of the address. */
export const startPathOf = ({ $route, userObj }: GuestRoot): string =>
  `/chat/${encodeURIComponent(String($route.params.team_uid))}/${userObj.is_patient ? 'patient' : 'new'}`
