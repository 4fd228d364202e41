/** To whom a case goes. */
export interface CaseRecipients {
  team_uids: string[]
  user_uids: string[]
}

/** The chosen recipients wait under this key of the user's storage until the case is sent. */
export const chosenRecipientsKey = 'submitCaseSelected'
