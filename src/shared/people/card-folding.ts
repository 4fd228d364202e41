import { persist } from '@/core/persist'

/** Cards whose state the user has changed: `c` are collapsed ones, `e` expanded ones. */
interface FoldedCards {
  c: string[]
  e: string[]
}

const storeKey = 'overviewStore'
const stored = () => persist.user.getItem<FoldedCards>(storeKey, { c: [], e: [] })

export function isCardCollapsed(card: string, initCollapsed: boolean): boolean {
  const { c, e } = stored()
  return initCollapsed ? !e.includes(card) : c.includes(card)
}

/** Stores the state of a card only if it differs from the initial one. */
export function rememberCard(card: string, initCollapsed: boolean, isCollapsed: boolean): void {
  const cards = stored()
  const list = initCollapsed ? 'e' : 'c'
  cards[list] = cards[list].filter((other) => other !== card)
  if (isCollapsed !== initCollapsed) cards[list].push(card)
  persist.user.setItem(storeKey, cards.c.length || cards.e.length ? cards : null)
}
