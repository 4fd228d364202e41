import { askingForCare } from '@/patients/care-request'
import { sendingCase, sendingItsFiles } from '@/threads/case-errands'

export const errands = [sendingCase, sendingItsFiles, askingForCare]
