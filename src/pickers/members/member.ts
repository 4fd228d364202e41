import type { Role } from '@/shared/people/change-role'

/** Somebody's place in a team or an organisation. */
export interface Member {
  user_uid: string
  level: string
}

/** What the members list asks the team or the organisation about. What the server refuses is shown by them. */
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
  changeRole(member: M, role: Role): unknown
  remove(member: M): unknown
  accept(member: M): Promise<boolean>
  /** Turns down somebody who wants to join, without a question. */
  decline(member: M): Promise<boolean>
  uninvite(member: M): unknown
}

export const isPending = ({ level }: Member) => level.startsWith('PENDING')
