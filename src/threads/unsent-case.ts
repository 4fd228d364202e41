import type { CaseForm } from '@/core/protocol/cases'
import { keptTry } from '@/core/send-once'

export const keptAs = 'caseWithoutAnswer'

/** A case that was on its way when its page ended, with the time of the newest one that was there before. */
export const unsentCase = () => keptTry<CaseForm, number>(keptAs)
