import { imageViewer } from '@/core/deployment'
import type { MainRoot } from '@/core/root'
import { initPath } from '@/shared/frame/start-values'
import { providerAnswer } from '../login/provider-answer'

const storedPath = 'pathBeforeProvider'
const storedSource = 'viewerBeforeProvider'

/** The path with which the user has come back from a provider, if the image viewer had opened it. */
let returned: string | undefined

/** Whether the image viewer itself has opened this page; other sites can contain the same link. */
export function isFromViewer({ $route, $router }: MainRoot): boolean {
  const isFirstPage = $router.resolve(initPath).fullPath === $route.fullPath
  const isOfViewer = document.referrer.startsWith(`${new URL(imageViewer).origin}/`)
  return returned === $route.fullPath || (isFirstPage && isOfViewer)
}

/** Stores the image viewer's link, which names a patient, while the user signs in at a provider. */
export function keepVisit(root: MainRoot): void {
  const { $route } = root
  sessionStorage.removeItem(storedPath)
  sessionStorage.removeItem(storedSource)
  if ($route.name !== 'Web Integration') return
  sessionStorage.setItem(storedPath, $route.fullPath)
  if (isFromViewer(root)) sessionStorage.setItem(storedSource, 'yes')
}

/** Removes the stored path, and gives it if the user has come back from the provider. */
export function takeVisit({ $route: { query } }: MainRoot): string | undefined {
  const path = sessionStorage.getItem(storedPath)
  const isOfViewer = sessionStorage.getItem(storedSource)
  sessionStorage.removeItem(storedPath)
  sessionStorage.removeItem(storedSource)
  if (!path || !providerAnswer(query)) return undefined
  if (isOfViewer) returned = path
  return path
}
