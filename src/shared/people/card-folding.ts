import { persist } from '@/core/persist'

/** The cards that the user folds: closed ones that begin open, and opened ones that begin closed. */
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

/** Only what differs from a card's beginning is kept. */
export function rememberCard(card: string, initCollapsed: boolean, isCollapsed: boolean): void {
  const cards = stored()
  const list = initCollapsed ? 'e' : 'c'
  cards[list] = cards[list].filter((other) => other !== card)
  if (isCollapsed !== initCollapsed) cards[list].push(card)
  persist.user.setItem(storeKey, cards.c.length || cards.e.length ? cards : null)
}
