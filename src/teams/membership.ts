import { computed } from 'vue'
import type { KnownTeam, TeamMember } from '@/core/records/teams'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'

const isAdmin = ({ level }: TeamMember) => level.startsWith('ADMIN')
const isPending = ({ level }: TeamMember) => level.startsWith('PENDING')

/** Everybody who belongs to the team, active or not. */
export const belongingTo = ({ members }: KnownTeam) =>
  members.filter((member) => isAdmin(member) || member.level.startsWith('MEMBER'))

/** Those of them who run it. */
export const adminsOf = ({ members }: KnownTeam) => members.filter(isAdmin)

/** What the records say about the people of a team. */
export function useTeamMembership(teamObj: () => KnownTeam) {
  const root = useRoot<MainRoot>()

  const teamOrgObj = computed(() => {
    const { org_uid } = teamObj()
    return org_uid ? root.knownOrg(org_uid) : undefined
  })

  /** A team may be known without its people. */
  const approvedMembersCount = computed(() => belongingTo(teamObj()).length || teamObj().members_count)
  const missingAdmin = computed(() => !adminsOf(teamObj()).length)

  /** Whoever waits to be let in sees nobody else who waits. */
  const pendingMembers = computed(() => {
    const { myLevel, members } = teamObj()
    return myLevel?.startsWith('PENDING') ? [] : members.filter(isPending)
  })

  return { teamOrgObj, approvedMembersCount, missingAdmin, pendingMembers }
}
