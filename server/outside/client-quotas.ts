/**
 * Limits how many requests clients may cause to each data source. The data source sees only the server's address and
 * would block it, so most of its rate limit is reserved for requests that serve all clients.
 */
import { MINUTE, SECOND } from '../../src/foundation/time/durations';
import type { FetchJson } from '../../src/market/exchanges/adapters/adapter';
import { HttpError } from '../requests/kit/http-error';
import { AbandonedError, currentWork } from '../requests/waiting/work';
import { getLimitPerMinute, type SourceLimits, getSourceLimits, getRequestWeight } from './source-limits';

/** The requests of the current minute. It begins with the clock's minute, as it does for most data sources. */
interface Minute {
  began: number;
  all: number;
  ofGuests: Map<string, number>;
}

/**
 * Returns the clients that wait for the current work; none for the server's own work. Throws if all have disconnected.
 */
export function currentClients(): string[] {
  const waiters = currentWork().waiters();
  if (waiters.length === 0) throw new AbandonedError();
  return waiters.filter((waiter) => typeof waiter === 'string');
}

export class ClientQuotas {
  private readonly minutes = new Map<SourceLimits, Minute>();

  /**
   * `getClientsShare` returns which part of a data source's rate limit all clients may use together. `sharePerClient`
   * is the part of the rest that a single client may use.
   */
  constructor(
    private readonly part: (url: URL) => number,
    private readonly ofOne: number,
  ) {}

  /**
   * Whether the current client may cause this request. Each client may only use a part of what is left, so something
   * always remains for the next one.
   */
  allows(url: URL, weight = getRequestWeight(url)): boolean {
    const { all: totalWeight, ofGuests: weightByClient } = this.minuteOf(url);
    const weightLeft = getLimitPerMinute(url) * this.part(url) - totalWeight;
    const clients = currentClients();
    return (
      clients.length === 0 ||
      clients.some((client) => (weightByClient.get(client) ?? 0) + weight <= weightLeft * this.ofOne)
    );
  }

  /** Clients that wait for the same response share its weight. */
  count(url: URL): void {
    const clients = currentClients();
    if (clients.length === 0) return;
    const usage = this.minuteOf(url);
    const weight = getRequestWeight(url);
    usage.all += weight;
    for (const client of clients) {
      usage.ofGuests.set(client, (usage.ofGuests.get(client) ?? 0) + weight / clients.length);
    }
  }

  /** Returns a function that fetches JSON within these quotas, for requests outside the relay. */
  over(fetchJson: FetchJson): FetchJson {
    return async (address, ...options) => {
      const url = new URL(address);
      this.refuse(url);
      this.count(url);
      return fetchJson(address, ...options);
    };
  }

  /**
   * Throws if the quota is used up. This happens before the request is sent, so neither the client nor the data source
   * has to wait.
   */
  refuse(url: URL): void {
    if (this.allows(url)) return;
    const retryAfter = Math.ceil((MINUTE - (Date.now() % MINUTE)) / SECOND);
    throw new HttpError(429, 'busy', `${url.host} has been asked enough from here for now`, { retryAfter });
  }

  private minuteOf(url: URL): Minute {
    const limits = getSourceLimits(url);
    const startedAt = Date.now() - (Date.now() % MINUTE);
    const known = this.minutes.get(limits);
    if (known?.began === startedAt) return known;
    const usage = { began: startedAt, all: 0, ofGuests: new Map<string, number>() };
    this.minutes.set(limits, usage);
    return usage;
  }
}
