import type { Outcome } from '@/shared/forms/submit'
import type { Role } from '@/shared/people/change-role'

/** A user's membership in a team or an organisation. */
export interface Member {
  user_uid: string
  level: string
}

/** How the team or the organisation manages its members. The commands can ask for confirmation first. */
export interface MemberRules<M extends Member> {
  /** The user can manage the members. */
  canManage: boolean
  /** The organisation for which the positions are shown. */
  orgUid?: string | null
  /** Part of the older test ids. */
  qeOld: string
  labelOf(member: M): string | null
  /** Whether the member can neither be changed nor removed. */
  isFixed(member: M): boolean
  rolesOf(member: M): Role[]
  changeRole(member: M, role: Role): Promise<Outcome>
  remove(member: M): Promise<Outcome>
  accept(member: M): Promise<Outcome>
  /** Declines a request to join, without a confirmation. */
  decline(member: M): Promise<Outcome>
  uninvite(member: M): Promise<Outcome>
}

export const isPending = ({ level }: Member) => level.startsWith('PENDING')
