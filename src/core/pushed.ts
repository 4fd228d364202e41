import { inPieces } from './in-pieces'

/** Remembers what was pushed, so that an answer which was made earlier and comes later does not undo it. */
export class Pushed {
  /** How many there were; taken before asking, it tells which of them are newer than the answer. */
  count = 0
  /** The running number of each record's latest push. */
  private readonly latest = new Map<string, number>()
  /** That of the latest push with only a part of its record. */
  private latestPart = 0

  note(key: string, isWhole = true): void {
    this.latest.set(key, ++this.count)
    if (!isWhole) this.latestPart = this.count
  }

  /** An answer from before such a push is as old as the record that it changed: it must be asked for again. */
  isPartPushedSince(since: number): boolean {
    return this.latestPart > since
  }

  isPushedSince(since: number, key: string): boolean {
    return (this.latest.get(key) ?? 0) > since
  }

  /** Stores an answer piece by piece, without what has been pushed since it was asked for. */
  async store<T>(
    answer: T[],
    since: number,
    keyOf: (item: T) => string,
    store: (piece: T[]) => unknown,
  ): Promise<void> {
    const isCurrent = (item: T) => !this.isPushedSince(since, keyOf(item))
    await inPieces(answer, (piece) => store(piece.filter(isCurrent)))
  }
}
