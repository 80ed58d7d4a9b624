import { HttpError } from '../kit/http-error';
import { AbandonedError, type Waiter, type Work } from './work';

interface Standing {
  work: Work;
  /** How many entries had been started when this one was added. */
  since: number;
  go(waiter: Waiter): void;
  end(reason: AbandonedError): void;
}

/**
 * A queue in which clients take turns. The next entry belongs to the client that has waited longest since its last
 * turn, so that one with much work delays the others by one step only. Of a client's entries the oldest work is first,
 * because unfinished work holds memory.
 */
export class FairQueue {
  private readonly standing = new Set<Standing>();
  private readonly lastTurns = new Map<Waiter, number>();
  private turns = 0;

  /** `maxPerClient`: how many entries one client may have in the queue. */
  constructor(private readonly most: number) {}

  get isEmpty(): boolean {
    return this.standing.size === 0;
  }

  /**
   * Returns how much older work of the same client is in the queue. If several clients wait for the work, the smallest
   * number counts.
   */
  countOlderThan(work: Work): number {
    if (this.isEmpty) return 0;
    const older = [...this.standing]
      .filter((entry) => entry.work.number < work.number)
      .flatMap((entry) => entry.work.waiters());
    return Math.min(...work.waiters().map((waiter) => older.filter((other) => other === waiter).length));
  }

  /** Waits until it is this work's turn, and returns the client whose turn it is. */
  async enqueue(work: Work): Promise<Waiter> {
    if (!work.hasWaiters) throw new AbandonedError();
    // The size of the queue is checked first, because that is fast and usually enough.
    const isFull = this.standing.size >= this.most && this.countOlderThan(work) >= this.most;
    if (isFull && !work.isBegun) throw new HttpError(429, 'busy', 'Too much is waiting already');
    return new Promise((start, reject) => this.standing.add({ work, since: this.turns, go: start, end: reject }));
  }

  /** Starts the next entry and returns its client. Entries whose clients have all disconnected are removed. */
  next(canStart: (waiter: Waiter) => boolean = () => true): Waiter | undefined {
    let first: { one: Standing; waiter: Waiter; lastTurn: number } | undefined;
    for (const entry of this.standing) {
      const waiters = entry.work.waiters();
      if (waiters.length === 0) {
        this.standing.delete(entry);
        entry.end(new AbandonedError());
      }
      for (const waiter of waiters.filter(canStart)) {
        // A new client is behind those that have waited longer.
        const lastTurn = this.lastTurns.get(waiter) ?? entry.since;
        const later = first && (lastTurn - first.lastTurn || entry.work.number - first.one.work.number) > 0;
        if (!later) first = { one: entry, waiter, lastTurn };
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
