/** The recipients of a case. */
export interface CaseRecipients {
  team_uids: string[]
  user_uids: string[]
}

/** Storage key of the selected recipients until the case is sent. */
export const chosenRecipientsKey = 'submitCaseSelected'
