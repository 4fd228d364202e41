/** Marks that all tabs of a browser see. Each is a lock, which ends with its tab. */

/** Marks this tab until `isOver` settles. */
export const holdMark = (name: string, isOver: Promise<unknown>): void =>
  void navigator.locks?.request(name, { mode: 'shared' }, () => isOver).catch(console.warn)

/** Whether any tab has the mark; undefined on pages loaded over plain HTTP, which have no locks. */
export async function isMarked(name: string): Promise<boolean | undefined> {
  const locks = await navigator.locks?.query()
  return locks?.held?.some((lock) => lock.name === name)
}
