/** Random numbers from a seed: the same seed always gives the same scenario. */
export class SeededRandom {
  private state: number;

  /** `seed` may have a fraction, such as 17.5. Each part of scenario 17 can then have random numbers of its own. */
  constructor(seed: number) {
    this.state = seed * 2 ** 16;
  }

  /** Returns a random number that is at least 0 and less than 1. */
  readonly next = (): number => {
    this.state = (this.state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(this.state ^ (this.state >>> 15), 1 | this.state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };

  between(low: number, high: number): number {
    return low + (high - low) * this.next();
  }

  integer(low: number, high: number): number {
    return Math.floor(this.between(low, high + 1));
  }

  /** Returns true with this probability, which is a number from 0 to 1. */
  is(probability: number): boolean {
    return this.next() < probability;
  }

  pick<One>(list: readonly One[]): One {
    return list[Math.floor(this.next() * list.length)] as One;
  }
}
