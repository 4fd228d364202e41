/** Markup for the texts of prompts. */
import type { KnownTeam } from '@/core/records/teams'

/** Highlights a warning. */
export const warning = (markup: string) => `<strong class="prompt-warning">${markup}</strong>`

export interface Condition {
  /** Markup. */
  text: string
  note?: string
  isMet?: boolean
}

/** Lists the conditions of an action and marks those that are met. */
export const checklist = (conditions: Condition[]) => {
  const entry = ({ text, note, isMet }: Condition) => {
    const icon = isMet ? 'icon-tick-solid-circle' : 'open'
    const mark = `<i class="${icon}" role="img" aria-label="${isMet ? 'Done' : 'To do'}"></i>`
    return `<li>${mark}<span>${text}${note ? `<small>${note}</small>` : ''}</span></li>`
  }
  return `<ul class="prompt-checklist">${conditions.map(entry).join('')}</ul>`
}

/** Lists the steps that are needed before a team with guest cases can be deleted. */
export const guestTeamSteps = ({
  allow_guest_cases,
  allow_patient_cases,
}: Pick<KnownTeam, 'allow_guest_cases' | 'allow_patient_cases'>) =>
  checklist([
    {
      text: 'Disable the guest feature in team settings',
      note: 'this will prevent any new guest case submissions',
      isMet: !allow_guest_cases && !allow_patient_cases,
    },
    { text: 'Close open guest cases' },
    {
      text: 'Wait for the guest to close on their end',
      note: 'or the final closed case on your end <br>autocloses 7 days later',
    },
  ])
