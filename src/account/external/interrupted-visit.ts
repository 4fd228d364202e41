import type { MainRoot } from '@/core/root'
import { providerAnswer } from '../login/provider-answer'

const storedPath = 'pathBeforeProvider'

/** An image viewer's link names a patient, who must not get lost while somebody signs in at a provider. */
export function keepVisit({ $route }: MainRoot): void {
  if ($route.name === 'Web Integration') sessionStorage.setItem(storedPath, $route.fullPath)
  else sessionStorage.removeItem(storedPath)
}

/** Where somebody was who comes back from the provider; once, so that it concerns nobody else. */
export function takeVisit({ $route: { query } }: MainRoot): string | undefined {
  const path = sessionStorage.getItem(storedPath)
  sessionStorage.removeItem(storedPath)
  return providerAnswer(query) && path ? path : undefined
}
