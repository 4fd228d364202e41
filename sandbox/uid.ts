import { createHash } from 'node:crypto'

const known = new Map<string, string>()

/**
 * Gives the same uid for the same name, for example "person:amelia", so that links and tests survive a
 * restart.
 */
export function uidOf(name: string): string {
  const uid = known.get(name) ?? compute(name)
  known.set(name, uid)
  return uid
}

function compute(name: string): string {
  const hex = createHash('sha256').update(name).digest('hex')
  return [
    hex.slice(0, 8),
    hex.slice(8, 12),
    `4${hex.slice(13, 16)}`,
    `a${hex.slice(17, 20)}`,
    hex.slice(20, 32),
  ].join('-')
}
