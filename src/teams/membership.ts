import { computed } from 'vue'
import { isColleague } from '@/core/records/orgs'
import type { KnownTeam, TeamMember } from '@/core/records/teams'
import { isInTeam, takesPart } from '@/core/records/teams'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'

const isAdmin = ({ level }: TeamMember) => level.startsWith('ADMIN')
const isPending = ({ level }: TeamMember) => level.startsWith('PENDING')

/** Gives the members of a team, active or not, without users who are invited or ask to join. */
export const belongingTo = ({ members }: KnownTeam) => members.filter(({ level }) => isInTeam(level))

/** Gives the admins of a team, active or not. */
export const adminsOf = ({ members }: KnownTeam) => members.filter(isAdmin)

/** Whether the user sees the team's cases as a table. Only active members do. */
export const hasWorkList = ({ powerlist_enabled, myLevel }: KnownTeam): boolean =>
  powerlist_enabled === true && takesPart(myLevel)

/** The key under which the browser stores the columns of a team's work list, once the user has opened it. */
export const workListKey = (teamUid: string) => `plc:${teamUid}`

/** Gives what the records tell about the members of a team. */
export function useTeamMembership(teamObj: () => KnownTeam) {
  const root = useRoot<MainRoot>()

  const teamOrgObj = computed(() => {
    const { org_uid } = teamObj()
    return org_uid ? root.knownOrg(org_uid) : undefined
  })

  /** Uses `members_count` if the members are not loaded. */
  const approvedMembersCount = computed(() => belongingTo(teamObj()).length || teamObj().members_count)
  const missingAdmin = computed(() => !!teamObj().members.length && !adminsOf(teamObj()).length)

  /** Whether the user can see the members: as a member of the team, active or not, or of its organisation. */
  const canViewMembers = computed(() => isColleague(teamOrgObj.value ?? {}) || isInTeam(teamObj().myLevel))

  /** The users who are invited or ask to join. Hidden from them. */
  const pendingMembers = computed(() => {
    const { myLevel, members } = teamObj()
    return myLevel?.startsWith('PENDING') ? [] : members.filter(isPending)
  })

  /** The number of requests to join, for admins. */
  const pendingJoinCount = computed(() => {
    const { myLevel, members } = teamObj()
    return myLevel === 'ADMIN' ? members.filter(({ level }) => level === 'PENDING_REQUEST').length : 0
  })

  return { teamOrgObj, approvedMembersCount, missingAdmin, canViewMembers, pendingMembers, pendingJoinCount }
}
