import { askingForCare } from '@/patients/care-request'
import { makingCard } from '@/patients/form/new-patient'
import { sendingCase, sendingItsFiles, sharingCase } from '@/threads/case-errands'

export const errands = [sendingCase, sendingItsFiles, sharingCase, askingForCare, makingCard]
