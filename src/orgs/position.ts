/** A member's position in an organisation, as the form edits it. */
export interface PositionForm {
  user_uid?: string
  org_uid?: string
  org_position?: string
  /** Others see this one of the person's positions first. */
  org_position_primary?: boolean | null
}

/** An organisation to choose. The first option has no `value` and stands for none. */
export interface PositionOption {
  text: string
  value?: PositionForm & { org_uid: string; org_name: string }
}

export const makeOrgPositionForm = (member: PositionForm, orgUid?: string): PositionForm => ({
  user_uid: member.user_uid,
  org_uid: member.org_uid ?? orgUid,
  org_position: member.org_position,
  org_position_primary: member.org_position_primary,
})
