import { sharingCase } from '@/cases/sharing'
import type { Root } from '@/core/root'
import { tellOfLeftNotes } from '@/core/store/patient-notes'
import { teamSharing, teamThreads } from '@/core/store/team-messages'
import { askingForCare } from '@/patients/care-request'
import { makingCard } from '@/patients/form/new-patient'
import { sendingCase } from '@/threads/case-sending'
import { errands as ofConversations } from '@/threads/errands'

export const errands = [
  ...ofConversations,
  teamSharing.tellOfLeft,
  (root: Root) => teamThreads(root).tellOfLeft(),
  tellOfLeftNotes,
  ...[sendingCase, sharingCase, askingForCare, makingCard].map(({ tellOfLeft }) => tellOfLeft),
]
