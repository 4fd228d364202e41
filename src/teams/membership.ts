import { computed } from 'vue'
import { isColleague } from '@/core/records/orgs'
import type { KnownTeam, TeamMember } from '@/core/records/teams'
import { isInTeam, takesPart } from '@/core/records/teams'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'

const isAdmin = ({ level }: TeamMember) => level.startsWith('ADMIN')
const isPending = ({ level }: TeamMember) => level.startsWith('PENDING')

/** Everybody who belongs to the team, active or not. */
export const belongingTo = ({ members }: KnownTeam) => members.filter(({ level }) => isInTeam(level))

/** Those of them who run it. */
export const adminsOf = ({ members }: KnownTeam) => members.filter(isAdmin)

/** Whether the user works on the team's cases in a table. Those who do not take part see the team's card. */
export const hasWorkList = ({ powerlist_enabled, myLevel }: KnownTeam): boolean =>
  powerlist_enabled === true && takesPart(myLevel)

/** Where the browser keeps what the user has made of a team's work list. It is there once they have seen one. */
export const workListKey = (teamUid: string) => `plc:${teamUid}`

/** What the records say about the people of a team. */
export function useTeamMembership(teamObj: () => KnownTeam) {
  const root = useRoot<MainRoot>()

  const teamOrgObj = computed(() => {
    const { org_uid } = teamObj()
    return org_uid ? root.knownOrg(org_uid) : undefined
  })

  /** A team may be known without its people. */
  const approvedMembersCount = computed(() => belongingTo(teamObj()).length || teamObj().members_count)
  const missingAdmin = computed(() => !!teamObj().members.length && !adminsOf(teamObj()).length)

  /** The organisation sees who is in its teams; those in the team do too, active or not. */
  const canViewMembers = computed(() => isColleague(teamOrgObj.value ?? {}) || isInTeam(teamObj().myLevel))

  /** Whoever waits to be let in sees nobody else who waits. */
  const pendingMembers = computed(() => {
    const { myLevel, members } = teamObj()
    return myLevel?.startsWith('PENDING') ? [] : members.filter(isPending)
  })

  /** How many wait for an admin to let them in. */
  const pendingJoinCount = computed(() => {
    const { myLevel, members } = teamObj()
    return myLevel === 'ADMIN' ? members.filter(({ level }) => level === 'PENDING_REQUEST').length : 0
  })

  return { teamOrgObj, approvedMembersCount, missingAdmin, canViewMembers, pendingMembers, pendingJoinCount }
}
