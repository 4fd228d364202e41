import type { Page } from '@playwright/test'
import { persist } from '../src/core/persist'

/** Gives all texts in the page's memory. */
async function memoryOf(page: Page): Promise<string> {
  const session = await page.context().newCDPSession(page)
  const chunks: string[] = []
  session.on('HeapProfiler.addHeapSnapshotChunk', ({ chunk }) => void chunks.push(chunk))
  await session.send('HeapProfiler.takeHeapSnapshot', { reportProgress: false })
  await session.detach()
  return chunks.join('')
}

/**
 * Gives the data that the browser stores for the app and the texts that it shows. Obfuscated entries are
 * decoded.
 */
async function storesOf(page: Page): Promise<string> {
  const { entries, others } = await page.evaluate(async () => {
    const answerTo = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve) => (request.onsuccess = () => resolve(request.result)))
    const others: unknown[] = []
    for (const { name } of await indexedDB.databases()) {
      const database = await answerTo(indexedDB.open(name!))
      for (const store of database.objectStoreNames)
        others.push(await answerTo(database.transaction(store).objectStore(store).getAll()))
      database.close()
    }
    for (const name of await caches.keys())
      for (const answer of await (await caches.open(name)).matchAll()) others.push(await answer.text())
    const worker = await navigator.serviceWorker.getRegistration()
    for (const { title, body } of (await worker?.getNotifications()) ?? []) others.push(title, body)
    return { entries: [localStorage, sessionStorage].flatMap((storage) => Object.entries(storage)), others }
  })
  const { deobfuscate, secret } = persist.options
  return JSON.stringify([entries, entries.map(([, entry]) => deobfuscate(entry, secret)), others])
}

/** Gives the texts that the page or its browser still holds. */
export async function heldBy(page: Page, texts: string[]): Promise<string[]> {
  const held = [await memoryOf(page), await storesOf(page)]
  return texts.filter((text) => held.some((place) => place.includes(text)))
}
