/**
 * Delays requests so that no data source gets more than it allows. Most count by seconds, and block an address for
 * minutes. Clients take turns, and a part of each limit is reserved for the server's own requests.
 */
import { isOlderThan } from '../../src/foundation/time/age';
import { SECOND } from '../../src/foundation/time/durations';
import { pause, withTimeout } from '../../src/foundation/time/waiting';
import { HttpError } from '../requests/kit/http-error';
import { ConcurrencyLimiter } from '../requests/waiting/concurrency-limiter';
import { type SourceLimits, getSourceLimits, getLimitedPath, getRequestWeight } from './source-limits';
import { currentClients } from './client-quotas';

/**
 * The parts of a rate limit that may be used by the server itself, by clients, and by clients that have already used
 * more than a fifth of it.
 */
const [GATHERED, OF_GUESTS, OF_GREEDY] = [1, 0.8, 0.6];
/** Requests that are sent shortly after one another may arrive together. */
const LATE_MS = SECOND / 2;
/** How long a client's request may wait. Clients give up soon after, and would take the data source for unreachable. */
const LONGEST_MS = 5 * SECOND;
/** Smaller totals are rounding errors. */
const LEAST = 1e-6;
const ONE_BY_ONE = { atOnce: 1, ofOne: 1, waiting: Infinity };

export function sourceBusyError(): HttpError {
  return new HttpError(429, 'busy', 'Too many ask this source just now', { retryAfter: LONGEST_MS / SECOND });
}

interface Asked {
  /** When the request was sent; 0 while it waits. */
  at: number;
  weight: number;
  guests: readonly string[];
}

/** The requests that a data source counts together, within its time window. */
class Count {
  /** One queue for each part of the limit. */
  private readonly lines = new Map(
    [GATHERED, OF_GUESTS, OF_GREEDY].map((part) => [part, new ConcurrencyLimiter(ONE_BY_ONE)]),
  );
  /** The requests that were sent within the time window, the oldest first. */
  private readonly asked: Asked[] = [];
  private sum = 0;
  /** The weight of each client's requests, both sent and waiting. */
  private readonly ofGuests = new Map<string, number>();

  constructor(private readonly patience: SourceLimits) {}

  async turn(weight: number, waitMs: number): Promise<void> {
    const asking: Asked = { at: 0, weight, guests: currentClients() };
    const part = this.partOf(asking);
    let waits = true;
    const late = (): HttpError => {
      waits = false;
      return sourceBusyError();
    };
    this.count(asking, 1);
    try {
      const turn = async (): Promise<void> => this.lines.get(part)?.take(() => this.fit(asking, part, () => waits));
      await (part === GATHERED ? turn() : withTimeout(turn(), waitMs, late));
    } finally {
      if (asking.at === 0) this.count(asking, -1);
    }
  }

  private partOf({ guests }: Asked): number {
    this.forgetOld();
    if (guests.length === 0) return GATHERED;
    const least = Math.min(...guests.map((guest) => this.ofGuests.get(guest) ?? 0));
    return least < (OF_GUESTS - OF_GREEDY) * this.patience.maxWeight ? OF_GUESTS : OF_GREEDY;
  }

  private async fit(asking: Asked, part: number, stillWaits: () => boolean): Promise<void> {
    while (stillWaits()) {
      this.forgetOld();
      const [oldest] = this.asked;
      if (!oldest || this.sum + asking.weight <= part * this.patience.maxWeight) {
        asking.at = Date.now();
        this.asked.push(asking);
        this.sum += asking.weight;
        return;
      }
      await pause(oldest.at + this.spanMs - Date.now());
    }
  }

  private get spanMs(): number {
    return this.patience.spanMs + LATE_MS;
  }

  private forgetOld(): void {
    for (let [oldest] = this.asked; oldest && isOlderThan(oldest.at, this.spanMs); [oldest] = this.asked) {
      this.asked.shift();
      this.sum -= oldest.weight;
      this.count(oldest, -1);
    }
  }

  /** Clients that wait for the same response share its weight. */
  private count({ weight, guests }: Asked, sign: 1 | -1): void {
    for (const guest of guests) {
      const sum = (this.ofGuests.get(guest) ?? 0) + (sign * weight) / guests.length;
      if (sum > LEAST) this.ofGuests.set(guest, sum);
      else this.ofGuests.delete(guest);
    }
  }
}

/** Delays requests to data sources until their rate limits allow them. */
export class SourceThrottle {
  private readonly counts = new Map<SourceLimits, Map<string, Count>>();

  /** Waits until the data source allows this request. */
  waitForCapacity(url: URL, waitMs = LONGEST_MS): Promise<void> {
    const patience = getSourceLimits(url);
    const ofPaths = this.counts.get(patience) ?? new Map<string, Count>();
    this.counts.set(patience, ofPaths);
    const path = getLimitedPath(url);
    const count = ofPaths.get(path) ?? new Count(patience);
    ofPaths.set(path, count);
    return count.turn(getRequestWeight(url), waitMs);
  }
}
