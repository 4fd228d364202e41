/** Tells the service worker, which stands beside the pages, as soon as there is one. */
export async function tellServiceWorker(msgType: string, value?: unknown): Promise<void> {
  const registration = await navigator.serviceWorker?.ready
  registration?.active?.postMessage({ msgType, value })
}
