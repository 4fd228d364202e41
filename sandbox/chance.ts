/** A random number generator with a seed: the same seed always gives the same numbers. */
export class Chance {
  private state: number

  constructor(private readonly seed: number) {
    this.state = seed
  }

  restart(): void {
    this.state = this.seed
  }

  happens(share: number): boolean {
    return this.next() < share
  }

  /** Gives a whole number from 0 up to, but not including, the limit. */
  below(limit: number): number {
    return Math.floor(this.next() * limit)
  }

  /** Mulberry32, a small generator with a sufficiently even distribution. */
  private next(): number {
    this.state = (this.state + 0x6d2b79f5) | 0
    let mixed = Math.imul(this.state ^ (this.state >>> 15), 1 | this.state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32
  }
}
