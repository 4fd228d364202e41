interface LevelLabelOptions {
  /** All words instead of the first one. */
  full?: boolean
  /** With `full`: the last word first. */
  reverse?: boolean
  /** Levels that have no label. */
  exclude?: string[]
}

const otherWords: Record<string, string> = { PENDING_INVITE: 'INVITED', PENDING_REQUEST: 'REQUESTED' }

/** Names the level of a member: "Admin", "Invited"; in full "Inactive Member". */
export function levelLabel(
  level?: string | null,
  { full = false, reverse = true, exclude = ['REMOVED'] }: LevelLabelOptions = {},
): string | null {
  if (!level || exclude.includes(level)) return null
  const words = (otherWords[level] ?? level)
    .split('_')
    .map((word) => word.slice(0, 1) + word.slice(1).toLowerCase())
  if (!full) return words[0]!
  return (reverse ? words.reverse() : words).join(' ')
}
