import type { Outcome } from '@/shared/forms/submit'
import type { Role } from '@/shared/people/change-role'

/** Somebody's place in a team or an organisation. */
export interface Member {
  user_uid: string
  level: string
}

/** What the members list asks the team or the organisation about. Commands may begin with a question. */
export interface MemberRules<M extends Member> {
  /** The user manages the people. */
  canManage: boolean
  /** The organisation whose position is shown. */
  orgUid?: string | null
  /** A part of the older ids. */
  qeOld: string
  labelOf(member: M): string | null
  /** The organisation's own admin stays what they are. */
  isFixed(member: M): boolean
  rolesOf(member: M): Role[]
  changeRole(member: M, role: Role): Promise<Outcome>
  remove(member: M): Promise<Outcome>
  accept(member: M): Promise<Outcome>
  /** Turns down somebody who wants to join, without a question. */
  decline(member: M): Promise<Outcome>
  uninvite(member: M): Promise<Outcome>
}

export const isPending = ({ level }: Member) => level.startsWith('PENDING')
