/** Sends a message to the service worker as soon as one is active. */
export async function tellServiceWorker(msgType: string, value?: unknown): Promise<void> {
  const registration = await navigator.serviceWorker?.ready
  registration?.active?.postMessage({ msgType, value })
}
