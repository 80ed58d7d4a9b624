import { HttpError } from '../kit/http-error';
import { AbandonedError, type Waiter, type Work } from './work';

interface Standing {
  work: Work;
  /** How many turns there had been. */
  since: number;
  go(waiter: Waiter): void;
  end(reason: AbandonedError): void;
}

/**
 * Work that waits for its turn. Next is the address whose last turn is longest ago, so that somebody with much work
 * delays the others by one step; and of its work the oldest, since what is half done holds memory.
 */
export class FairQueue {
  private readonly standing = new Set<Standing>();
  private readonly lastTurns = new Map<Waiter, number>();
  private turns = 0;

  /** `most`: how many of one address may stand here. */
  constructor(private readonly most: number) {}

  get isEmpty(): boolean {
    return this.standing.size === 0;
  }

  /** How much older work of the same address stands here; of several addresses the one with the least counts. */
  countOlderThan(work: Work): number {
    if (this.isEmpty) return 0;
    const older = [...this.standing]
      .filter((one) => one.work.number < work.number)
      .flatMap((one) => one.work.waiters());
    return Math.min(...work.waiters().map((waiter) => older.filter((other) => other === waiter).length));
  }

  /** Ends with the turn, and says whose it is. */
  async enqueue(work: Work): Promise<Waiter> {
    if (!work.hasWaiters) throw new AbandonedError();
    // The first is quickly seen, and enough for most.
    const isLong = this.standing.size >= this.most && this.countOlderThan(work) >= this.most;
    if (isLong && !work.isBegun) throw new HttpError(429, 'busy', 'Too much is waiting already');
    return new Promise((go, end) => this.standing.add({ work, since: this.turns, go, end }));
  }

  /** Says whose turn it is now. What nobody waits for any more ends here. */
  next(mayGo: (waiter: Waiter) => boolean = () => true): Waiter | undefined {
    let first: { one: Standing; waiter: Waiter; lastTurn: number } | undefined;
    for (const one of this.standing) {
      const waiters = one.work.waiters();
      if (waiters.length === 0) {
        this.standing.delete(one);
        one.end(new AbandonedError());
      }
      for (const waiter of waiters.filter(mayGo)) {
        // Whoever is new stands behind those who have waited longer.
        const lastTurn = this.lastTurns.get(waiter) ?? one.since;
        const later = first && (lastTurn - first.lastTurn || one.work.number - first.one.work.number) > 0;
        if (!later) first = { one, waiter, lastTurn };
      }
    }
    if (!first) return undefined;
    this.standing.delete(first.one);
    if (this.isEmpty) this.lastTurns.clear();
    else this.lastTurns.set(first.waiter, ++this.turns);
    first.one.go(first.waiter);
    return first.waiter;
  }
}
