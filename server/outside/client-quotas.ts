/**
 * What guests may have this server ask of a source. It sees one address, the server's, and shuts that out when it asks too
 * much: so most of what it bears is for what the app gathers for everybody.
 */
import { MINUTE, SECOND } from '../../src/foundation/time/durations';
import type { FetchJson } from '../../src/market/exchanges/adapters/adapter';
import { HttpError } from '../requests/kit/http-error';
import { AbandonedError, currentWork } from '../requests/waiting/work';
import { getLimitPerMinute, type SourceLimits, getSourceLimits, getRequestWeight } from './source-limits';

/** By the clock, as most sources count. */
interface Minute {
  began: number;
  all: number;
  ofGuests: Map<string, number>;
}

/** Whoever waits for what is asked just now. What the app gathers for everybody has no guest. */
export function currentClients(): string[] {
  const waiters = currentWork().waiters();
  if (waiters.length === 0) throw new AbandonedError();
  return waiters.filter((waiter) => typeof waiter === 'string');
}

export class ClientQuotas {
  private readonly minutes = new Map<SourceLimits, Minute>();

  /** `part`: of what each source bears, for all guests together. `ofOne`: of what is left, for one of them. */
  constructor(
    private readonly part: (url: URL) => number,
    private readonly ofOne: number,
  ) {}

  /** Whoever comes next finds something too, since the more are greedy, the less each of them gets. */
  allows(url: URL, weight = getRequestWeight(url)): boolean {
    const { all, ofGuests } = this.minuteOf(url);
    const left = getLimitPerMinute(url) * this.part(url) - all;
    const guests = currentClients();
    return guests.length === 0 || guests.some((guest) => (ofGuests.get(guest) ?? 0) + weight <= left * this.ofOne);
  }

  /** Who wait for the same answer bear its weight together. */
  count(url: URL): void {
    const guests = currentClients();
    if (guests.length === 0) return;
    const minute = this.minuteOf(url);
    const weight = getRequestWeight(url);
    minute.all += weight;
    for (const guest of guests) {
      minute.ofGuests.set(guest, (minute.ofGuests.get(guest) ?? 0) + weight / guests.length);
    }
  }

  /** For what guests have asked outside the relay. */
  over(ask: FetchJson): FetchJson {
    return async (address, ...how) => {
      const url = new URL(address);
      this.refuse(url);
      this.count(url);
      return ask(address, ...how);
    };
  }

  /** At once, so that a refusal costs the guest no wait and the source nothing. */
  refuse(url: URL): void {
    if (this.allows(url)) return;
    const retryAfter = Math.ceil((MINUTE - (Date.now() % MINUTE)) / SECOND);
    throw new HttpError(429, 'busy', `${url.host} has been asked enough from here for now`, { retryAfter });
  }

  private minuteOf(url: URL): Minute {
    const patience = getSourceLimits(url);
    const began = Date.now() - (Date.now() % MINUTE);
    const known = this.minutes.get(patience);
    if (known?.began === began) return known;
    const minute = { began, all: 0, ofGuests: new Map<string, number>() };
    this.minutes.set(patience, minute);
    return minute;
  }
}
