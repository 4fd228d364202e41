import type { KnownTeam } from '@/core/records/teams'
import { takesPart } from '@/core/records/teams'

/** The areas that are off or muted: "team_all", "team_chat", "team_cases", separated by spaces. */
export interface TeamNotifyStatus {
  off: string
  muted: string
}

const areas = ['team_chat', 'team_cases'] as const

/** Gives which notifications of a team the user has switched off or muted, or null if all are on. */
export function teamNotifyStatus({ myLevel, notifications }: KnownTeam): TeamNotifyStatus | null {
  if (!takesPart(myLevel) || !notifications?.notify) return null
  if (notifications.notify === 'NO') return { off: 'team_all', muted: '' }

  const off: string[] = []
  const muted: string[] = notifications.silent ? ['team_all'] : []
  for (const area of areas) {
    if (off.length && muted.length) break
    if (notifications[area]?.notify === 'NO') off.push(area)
    else if (notifications[area]?.silent) muted.push(area)
  }
  return off.length || muted.length ? { off: off.join(' '), muted: muted.join(' ') } : null
}
