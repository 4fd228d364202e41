import type { UserSession } from '@/core/records/own-user'

type Session = UserSession & { isCurrentSession: boolean }

/** One line of the list of signed-in devices; sessions that look alike share one. */
export interface DeviceEntry {
  name: string
  /** The operating system. */
  system: string
  isCurrent: boolean
  lastUsed: number
  /** The sessions that end when the user signs this entry out. */
  tokens: string[]
}

const joined = (...parts: (string | undefined)[]) => parts.filter(Boolean).join(' ')

function describe({ device, os, browser }: UserSession): Pick<DeviceEntry, 'name' | 'system'> {
  const system = joined(os?.name, os?.version)
  if (device?.model) return { name: joined(device.vendor, device.model), system }
  const version = browser?.version && `${parseInt(browser.version)}.0`
  const name = joined(browser?.name, version)
  return { name: name || system ? name : 'Unknown session information', system }
}

export function listDevices(sessions: Session[]): DeviceEntry[] {
  const entries: DeviceEntry[] = []
  for (const session of sessions) {
    const { token, isCurrentSession: isCurrent } = session
    const { name, system } = describe(session)
    const lastUsed = new Date(session.last_used ?? 0).getTime()
    const alike = entries.find((entry) => entry.name === name && entry.system === system)
    if (alike && !isCurrent) {
      alike.tokens.push(token)
      alike.lastUsed = Math.max(alike.lastUsed, lastUsed)
    } else {
      entries.push({ name, system, isCurrent, lastUsed, tokens: [token] })
    }
  }
  return entries.sort((a, b) => b.lastUsed - a.lastUsed)
}
