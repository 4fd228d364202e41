import { computed } from 'vue'
import type { KnownOrg, OrgLevel } from '@/core/records/orgs'
import { isColleague } from '@/core/records/orgs'
import type { MainRoot } from '@/core/root'
import { useRoot } from '@/core/root'

/** Gives the members and admins, without followers, invitations and requests to join. */
export const colleaguesOf = ({ members }: KnownOrg) => members.filter(isColleague)

export const adminsOf = ({ members }: KnownOrg) => members.filter(({ level }) => level === 'ADMIN')

const labels: Partial<Record<OrgLevel, string>> = {
  ADMIN: 'ADMIN',
  MEMBER: 'MEMBER',
  PENDING_REQUEST: 'REQUESTED',
  PENDING_INVITE: 'INVITED',
}

export const memberLabel = (level?: OrgLevel) => (level && labels[level]) ?? ''

/** 1250 is "1.2k". */
const shortCount = (count: number) => (count < 1000 ? String(count) : `${Math.floor(count / 100) / 10}k`)

/** Gives the people of an organisation by level, and what the user may do there. */
export function useOrgMembership(orgObj: () => KnownOrg) {
  const root = useRoot<MainRoot>()

  const orgMembers = computed(() => orgObj().members.filter(({ level }) => level !== 'REMOVED'))
  const approvedMembers = computed(() => colleaguesOf(orgObj()))
  const pendingMembers = computed(() => orgMembers.value.filter(({ level }) => level.startsWith('PENDING')))

  const myMember = computed(() => orgMembers.value.find(({ user_uid }) => user_uid === root.userObj.user_uid))
  const canLeave = computed(() => !!myMember.value && isColleague(myMember.value))
  const canUnfollow = computed(() => orgObj().isFollower)
  const canFollow = computed(() => !canUnfollow.value && !canLeave.value)

  /** The number of requests to join that wait for the user as an admin. */
  const pendingJoinCount = computed(() =>
    orgObj().level === 'ADMIN'
      ? orgObj().members.filter(({ level }) => level === 'PENDING_REQUEST').length
      : 0,
  )
  const followerCount = computed(() => shortCount(orgObj().followers))

  return {
    orgMembers,
    approvedMembers,
    pendingMembers,
    myMember,
    canLeave,
    canFollow,
    canUnfollow,
    pendingJoinCount,
    followerCount,
  }
}
