/*
 * Words the texts that a team's guests read: suggestions for the auto-reply and the disclaimer,
 * and a `mailto:` link that carries the team's guest link. Both functions choose by the same two
 * switches, and guest cases win if both are set. With neither set, the suggestions are empty and
 * there is no invitation.
 */
import type { KnownTeam } from '@/core/records/teams'
import type { Region } from '@/core/api-hosts'
import type { TeamFields } from './team-form'

export const referrers = 'Referrer Orvane'
export const patients = 'Patient Orvane'

const hours = 'We monitor this service during business hours and typically respond in under 10 minutes.'

/** Gives suggestions for the texts that the team's guests read. */
export function suggestedTexts(
  { allow_guest_cases, allow_patient_cases }: TeamFields,
  region: Region | null,
): { autoReply: string; disclaimer: string } {
  if (allow_guest_cases)
    return {
      autoReply:
        "Thanks for contacting us! We'll be in touch with you shortly. In the meantime, please provide your Provider Number.",
      disclaimer: hours,
    }
  if (!allow_patient_cases) return { autoReply: '', disclaimer: '' }
  // Ends with a space, so that the sentence reads "an ambulance on 000 or present" in AU and "an
  // ambulance or present" for another region or null.
  const number = region === 'AU' ? 'on 000 ' : ''
  return {
    autoReply: `${hours} In the meantime, please let us know how we can help.`,
    disclaimer: `In case of an emergency, call an ambulance ${number}or present to an emergency department.`,
  }
}

const letters = {
  guests: [
    'Chat live with us and directly from your browser in seconds.',
    '',
    'With just 1 click, you can now: ',
    '✓ Skip the call queue',
    '✓ Request files or reports',
    '✓ Access information quickly from our staff',
    '✓ Send a clinical case',
    '',
    'Save this link, reach us at anytime:',
  ],
  patients: [
    'Securely communicate with us directly from your mobile or desktop browser.',
    '',
    'Using the link below, you can now: ',
    '✓ Skip the call queue',
    '✓ Manage appointments',
    '✓ Securely share and request information',
    '',
    'Save this link, reach us at anytime:',
  ],
}

/** Gives the `mailto:` link of an invitation for the team's guests, if they can be invited. */
export function guestInvitation(team: KnownTeam, orgName: string | null): string | undefined {
  const { allow_guest_cases, allow_patient_cases, guestCreateCaseLink } = team
  // Is false if both switches are off. The next check turns that into undefined, just like an
  // empty organisation name or link.
  const letter = allow_guest_cases ? letters.guests : allow_patient_cases && letters.patients
  if (!letter || !orgName || !guestCreateCaseLink) return undefined
  // Each line is encoded by itself and joined by an encoded CRLF, so an `&` in a text cannot end
  // the body early.
  const body = [...letter, guestCreateCaseLink].map(encodeURIComponent).join('%0D%0A')
  return `mailto:?subject=${encodeURIComponent(`Chat with ${orgName}`)}&body=${body}`
}
