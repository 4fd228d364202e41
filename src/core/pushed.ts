import { inPieces } from './in-pieces'

/** Remembers what was pushed: a push that comes while a long answer is being stored is newer than the answer. */
export class Pushed {
  private count = 0
  /** The running number of each record's latest push. */
  private readonly latest = new Map<string, number>()

  note(key: string): void {
    this.latest.set(key, ++this.count)
  }

  /** Stores an answer piece by piece, without what has been pushed meanwhile. */
  async store<T>(answer: T[], keyOf: (item: T) => string, store: (piece: T[]) => unknown): Promise<void> {
    const start = this.count
    const isCurrent = (item: T) => (this.latest.get(keyOf(item)) ?? 0) <= start
    await inPieces(answer, (piece) => store(piece.filter(isCurrent)))
  }
}
