import { onScopeDispose } from 'vue'
import { stayAt } from './per-root'
import { insist } from './persevere'
import { useRoot } from './root'

/** For what a screen needs: after a refusal it is asked for again, for as long as the screen is open. */
export function useInsist(): (ask: () => Promise<boolean>) => Promise<boolean> {
  const root = useRoot()
  let isOpen = true
  onScopeDispose(() => (isOpen = false))
  return (ask) => {
    const isHere = stayAt(root)
    return insist(ask, () => isOpen && isHere())
  }
}
