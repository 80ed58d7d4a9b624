import { HOUR, SECOND } from '../../src/foundation/time/durations';
import { HOSTS } from '../../src/foundation/network/hosts';
import type { FetchJson, ListedPair } from '../../src/market/exchanges/adapters/adapter';
import { createExchangeAdapters } from '../../src/market/exchanges/adapters';
import { aggregateSymbol, type ExchangeId, LIST } from '../../src/market/exchanges/exchanges';
import { OutlierExchanges } from '../../src/market/average/outlier-exchanges';
import { within } from '../../src/market/requests/time-limits';
import { SourceUnavailableError } from './json-fetcher';
import { Backoffs, UNREACHABLE_PAUSE_MS } from '../outside/backoffs';
import { ClientQuotas } from '../outside/client-quotas';
import { AsyncCache } from '../async-cache';
import { RateLimiter } from '../requests/kit/rate-limiter';
import { runDetached } from '../requests/waiting/work';

export type Adapters = ReturnType<typeof createExchangeAdapters>;

/** The pairs of an exchange by the symbol that all exchanges share. */
type PairList = ReadonlyMap<string, ListedPair>;

export interface Venue {
  ex: ExchangeId;
  /** The pair's symbol as the exchange writes it. */
  sym: string;
}

export interface VenueQuote {
  p: number | null;
  open: number | null;
}

const LISTS_MS = 6 * HOUR;
/** The timeout for a list of pairs or a price. */
export const EXCHANGE_TIMEOUT_MS = 3000;
const TICKER_MS = 4000;
const TICKERS_HELD = 2000;
/**
 * How many single prices may be requested within two seconds, from all exchanges together. The exchange with the
 * strictest limit allows an eighth of that.
 */
const TICKERS_ASKED = 80;
/**
 * At this exchange a single price counts as much towards the rate limit as the whole list, so the list is always
 * loaded.
 */
const ALL_AT_ONCE: ExchangeId = 'kucoin';
/**
 * Limits the requests for candles: all clients together may use half of an exchange's rate limit, and a single client
 * half of what is left.
 */
const CANDLES = { part: 0.5, ofOne: 1 / 2 };
/** Prices with an older time aren't used. Smaller differences can come from an inaccurate clock of the exchange. */
const STALE_MS = 120_000;

function pairList(pairs: readonly ListedPair[]): PairList {
  const now = Date.now();
  return new Map(
    pairs.flatMap((pair) => {
      const name = aggregateSymbol(null, pair.sym);
      const isStale = pair.at != null && pair.at > 0 && Math.abs(pair.at - now) >= STALE_MS;
      return name ? [[name, isStale ? { ...pair, p: null, open: null } : pair] as const] : [];
    }),
  );
}

/** The pairs and current prices of all exchanges. */
export class ExchangeTickers {
  private readonly lists = new AsyncCache<PairList>(LISTS_MS, LIST.length);
  private readonly tickers = new AsyncCache<VenueQuote>(TICKER_MS, TICKERS_HELD);
  /** Exchanges that have failed, including those that respond with invalid data. */
  private readonly rests = new Backoffs();
  private readonly asked = new RateLimiter(TICKERS_ASKED, 2 * SECOND);

  private readonly shares: ClientQuotas;

  readonly outliers = new OutlierExchanges();
  readonly adapters: Adapters;

  constructor(fetchJson: FetchJson, unlimited = false) {
    this.shares = new ClientQuotas(() => (unlimited ? Infinity : CANDLES.part), CANDLES.ofOne);
    this.adapters = createExchangeAdapters(async (url, ...options) => {
      this.shares.count(new URL(url));
      return fetchJson(url, ...options);
    });
  }

  /** Whether the current client has used up its quota for this exchange's candles. */
  isQuotaUsedUp(ex: ExchangeId): boolean {
    return !this.shares.allows(new URL(`https://${HOSTS[ex]}`), 0);
  }

  /** Returns the pairs of all exchanges. The value is null for exchanges that don't respond. */
  async all(maxAgeMs = LISTS_MS): Promise<ReadonlyMap<ExchangeId, PairList | null>> {
    const requests = LIST.map(([ex]) => this.list(ex, maxAgeMs).catch(() => null));
    const results = await within(requests, EXCHANGE_TIMEOUT_MS);
    return new Map(LIST.map(([ex], place) => [ex, results[place] ?? null]));
  }

  async ticker({ ex, sym }: Venue): Promise<VenueQuote> {
    if (ex === ALL_AT_ONCE) {
      const { p = null, open = null } = (await this.list(ex, TICKER_MS)).get(aggregateSymbol(null, sym) ?? '') ?? {};
      return { p, open };
    }
    return this.get(this.tickers, `${ex}:${sym}`, () => {
      this.asked.add('');
      return this.adapters[ex].ticker(sym);
    });
  }

  /** Whether so many single prices were requested recently that complete lists need fewer requests. */
  get hasManyTickerRequests(): boolean {
    return this.asked.isLimitReached('');
  }

  private list(ex: ExchangeId, maxAgeMs: number): Promise<PairList> {
    return this.get(this.lists, ex, async () => pairList(await this.adapters[ex].symbols()), maxAgeMs);
  }

  private async get<T>(cache: AsyncCache<T>, name: string, load: () => Promise<T>, maxAgeMs?: number): Promise<T> {
    if (this.rests.has(name)) throw new Error(`${name} failed a moment ago`);
    return runDetached(() => cache.get(name, () => this.watched(name, load()), maxAgeMs));
  }

  /**
   * Loads something, and reports a failure as soon as the timeout has passed. So later requests don't have to wait for
   * it, too.
   */
  private async watched<T>(name: string, request: Promise<T>): Promise<T> {
    const timer = setTimeout(() => this.rests.begin(name, UNREACHABLE_PAUSE_MS), EXCHANGE_TIMEOUT_MS);
    try {
      const answer = await request;
      this.rests.end(name);
      return answer;
    } catch (error) {
      if (!(error instanceof SourceUnavailableError)) this.rests.begin(name);
      throw error;
    } finally {
      clearTimeout(timer);
    }
  }
}
