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
const [SERVER_SHARE, CLIENTS_SHARE, HEAVY_CLIENTS_SHARE] = [1, 0.8, 0.6];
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
    [SERVER_SHARE, CLIENTS_SHARE, HEAVY_CLIENTS_SHARE].map((share) => [share, new ConcurrencyLimiter(ONE_BY_ONE)]),
  );
  /** The requests that were sent within the time window, the oldest first. */
  private readonly asked: Asked[] = [];
  private sum = 0;
  /** The weight of each client's requests, both sent and waiting. */
  private readonly ofGuests = new Map<string, number>();

  constructor(private readonly patience: SourceLimits) {}

  async turn(weight: number, waitMs: number): Promise<void> {
    const request: Asked = { at: 0, weight, guests: currentClients() };
    const share = this.partOf(request);
    let isWaiting = true;
    const createTimeoutError = (): HttpError => {
      isWaiting = false;
      return sourceBusyError();
    };
    this.count(request, 1);
    try {
      const waitInQueue = async (): Promise<void> =>
        this.lines.get(share)?.take(() => this.fit(request, share, () => isWaiting));
      await (share === SERVER_SHARE ? waitInQueue() : withTimeout(waitInQueue(), waitMs, createTimeoutError));
    } finally {
      if (request.at === 0) this.count(request, -1);
    }
  }

  private partOf({ guests: clients }: Asked): number {
    this.forgetOld();
    if (clients.length === 0) return SERVER_SHARE;
    const smallestWeight = Math.min(...clients.map((client) => this.ofGuests.get(client) ?? 0));
    return smallestWeight < (CLIENTS_SHARE - HEAVY_CLIENTS_SHARE) * this.patience.maxWeight
      ? CLIENTS_SHARE
      : HEAVY_CLIENTS_SHARE;
  }

  private async fit(request: Asked, share: number, isStillWaiting: () => boolean): Promise<void> {
    while (isStillWaiting()) {
      this.forgetOld();
      const [oldest] = this.asked;
      if (!oldest || this.sum + request.weight <= share * this.patience.maxWeight) {
        request.at = Date.now();
        this.asked.push(request);
        this.sum += request.weight;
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
  private count({ weight, guests: clients }: Asked, sign: 1 | -1): void {
    for (const client of clients) {
      const sum = (this.ofGuests.get(client) ?? 0) + (sign * weight) / clients.length;
      if (sum > LEAST) this.ofGuests.set(client, sum);
      else this.ofGuests.delete(client);
    }
  }
}

/** Delays requests to data sources until their rate limits allow them. */
export class SourceThrottle {
  private readonly counts = new Map<SourceLimits, Map<string, Count>>();

  /** Waits until the data source allows this request. */
  waitForCapacity(url: URL, waitMs = LONGEST_MS): Promise<void> {
    const limits = getSourceLimits(url);
    const windowsByPath = this.counts.get(limits) ?? new Map<string, Count>();
    this.counts.set(limits, windowsByPath);
    const path = getLimitedPath(url);
    const window = windowsByPath.get(path) ?? new Count(limits);
    windowsByPath.set(path, window);
    return window.turn(getRequestWeight(url), waitMs);
  }
}
