import { persist } from '@/core/persist'
import type { CaseForm } from '@/core/protocol/cases'
import type { Priority } from '@/core/records/priority'
import { chosenRecipientsKey } from '@/pickers/recipients'
import { forgetFiles } from '@/shared/files/upload/kept-files'

export const draftKey = 'caseDraft'

/** A new case as it is written. Who opens the form may add further fields of `CaseForm`. */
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

/** The case that waits to be sent, if any. */
export const storedDraft = () => persist.user.obfuscation.getItem<Partial<NewCase>>(draftKey, {})

/** Older drafts hold a single team. */
export const tidyDraft = ({ team_uids, ...draft }: Partial<NewCase>): Partial<NewCase> => ({
  ...draft,
  ...(team_uids && { team_uids: [team_uids].flat().filter(Boolean) }),
})

/** Makes room for a case that begins with other recipients or another patient. */
export function forgetCaseDraft(): void {
  forgetFiles(draftKey)
  persist.user.removeItem(draftKey)
  persist.user.removeItem(chosenRecipientsKey)
}
