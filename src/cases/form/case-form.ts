import { persist } from '@/core/persist'
import type { CaseForm } from '@/core/protocol/cases'
import type { Priority } from '@/core/records/priority'
import { chosenRecipientsKey } from '@/pickers/recipients'
import { forgetFiles } from '@/shared/files/upload/kept-files'

export const draftKey = 'caseDraft'

/** The fields of the form for a new case. The caller can add further fields of `CaseForm`. */
export interface NewCase extends CaseForm {
  team_uids: string[]
  user_uids: string[]
  priority: Priority
  patient_uid: string | null
}

export const blankCaseForm = (): NewCase => ({
  subject: null,
  message: null,
  priority: 'NORMAL',
  patient_uid: null,
  team_uids: [],
  user_uids: [],
  user_uid: null,
  case_type: 'STANDARD',
})

/** Gives the stored draft of a new case, which may be empty. */
export const storedDraft = () => persist.user.obfuscation.getItem<Partial<NewCase>>(draftKey, {})

/** Turns the single team of an older draft into a list. */
export const tidyDraft = ({ team_uids, ...draft }: Partial<NewCase>): Partial<NewCase> => ({
  ...draft,
  ...(team_uids && { team_uids: [team_uids].flat().filter(Boolean) }),
})

/** Deletes the draft, its files and its recipients, so that they do not mix with another case. */
export function forgetCaseDraft(): void {
  forgetFiles(draftKey)
  persist.user.removeItem(draftKey)
  persist.user.removeItem(chosenRecipientsKey)
}
