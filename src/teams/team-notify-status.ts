import type { KnownTeam } from '@/core/records/teams'
import { takesPart } from '@/core/records/teams'

/** Where a team is switched off or silent: "team_all", "team_chat", "team_cases", separated by blanks. */
export interface TeamNotifyStatus {
  off: string
  muted: string
}

const areas = ['team_chat', 'team_cases'] as const

/** How far the user has turned a team's notifications down; nothing when they are all on. */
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
