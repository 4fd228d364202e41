import { wait } from './wait'

/** Processes a long list in pieces, between which the page can draw and handle input. */
export async function inPieces<T>(list: T[], work: (piece: T[]) => unknown, size = 500): Promise<void> {
  for (let from = 0; from < list.length; from += size) {
    if (from) await wait()
    work(list.slice(from, from + size))
  }
}
