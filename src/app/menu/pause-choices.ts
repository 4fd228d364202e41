import { addDays, set } from 'date-fns'

interface PauseChoice {
  text: string
  qe?: string
  /** When the pause ends; 0 ends it now. */
  until(): number
}

const minute = 60_000
const lasting = (text: string, minutes: number): PauseChoice => ({
  text,
  qe: `action:pause:${minutes}m`,
  until: () => Date.now() + minutes * minute,
})

export const resume: PauseChoice = { text: 'Resume Notifications', until: () => 0 }

export const pauses: PauseChoice[] = [
  lasting('For 30 minutes', 30),
  lasting('For 1 hour', 60),
  lasting('For 2 hours', 120),
  {
    text: 'Until tomorrow',
    qe: 'action:pause:tomorrow',
    until: () => set(addDays(Date.now(), 1), { hours: 9, minutes: 0, seconds: 0, milliseconds: 0 }).getTime(),
  },
]

/** Offered only outside of production, to test the end of a pause. */
export const shortPause = lasting('1 min (debug)', 1)
