/** What all tabs of a browser know of each other. A lock ends with its tab, however that ends. */

/** Marks this tab until `isOver` settles. */
export const holdMark = (name: string, isOver: Promise<unknown>): void =>
  void navigator.locks?.request(name, { mode: 'shared' }, () => isOver).catch(console.warn)

/** Whether any tab has the mark; nothing is known where the page came over plain HTTP. */
export async function isMarked(name: string): Promise<boolean | undefined> {
  const locks = await navigator.locks?.query()
  return locks?.held?.some((lock) => lock.name === name)
}
