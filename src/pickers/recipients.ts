/** To whom a case goes. */
export interface CaseRecipients {
  team_uids: string[]
  user_uids: string[]
}
