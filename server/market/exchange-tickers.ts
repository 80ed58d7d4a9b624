import { HOUR, SECOND } from '../../src/foundation/time/durations';
import { DATA_SOURCE_HOSTS } from '../../src/foundation/network/hosts';
import type { FetchJson, ListedPair } from '../../src/market/exchanges/adapters/adapter';
import { createExchangeAdapters } from '../../src/market/exchanges/adapters';
import { getCommonPairSymbol, type ExchangeId, EXCHANGE_LIST } from '../../src/market/exchanges/exchanges';
import { OutlierExchanges } from '../../src/market/average/outlier-exchanges';
import { getResultsWithin } from '../../src/market/requests/time-limits';
import { DataSourceUnavailableError } from './json-fetcher';
import { BackoffTracker, UNREACHABLE_PAUSE_MS } from '../data-sources/backoff-tracker';
import { DataSourceQuotas } from '../data-sources/data-source-quotas';
import { AsyncCache } from '../async-cache';
import { RateLimiter } from '../requests/kit/rate-limiter';
import { runEvenIfClientDisconnects } from '../requests/load-control/server-task';

export type Adapters = ReturnType<typeof createExchangeAdapters>;

/** The pairs of an exchange, by the symbol that is the same for all exchanges, such as "BTCUSDT". */
type ExchangePairs = ReadonlyMap<string, ListedPair>;

export interface Venue {
  ex: ExchangeId;
  /** The pair's symbol as the exchange writes it. */
  sym: string;
}

export interface VenueQuote {
  p: number | null;
  open: number | null;
}

const PAIRS_CACHE_MS = 6 * HOUR;
/** The timeout of a request to an exchange for its list of pairs or for a price. */
export const EXCHANGE_TIMEOUT_MS = 3000;
const PRICE_CACHE_MS = 4000;
const MAX_CACHED_PRICES = 2000;
/**
 * If this many single prices were requested within two seconds, the exchanges' complete price lists are loaded instead.
 * The requests are spread over eight exchanges, and the one with the strictest rate limit allows ten in this time.
 */
const MAX_SINGLE_PRICES = 80;
/**
 * At this exchange, a request for a single price counts as much towards the rate limit as one for all prices. Therefore
 * all prices are always loaded.
 */
const LIST_ONLY_EXCHANGE: ExchangeId = 'kucoin';
/**
 * Limits the requests for candles. All clients together may use half of an exchange's rate limit (`clientsShare`). A
 * request is refused if its client would then have used more than half of what is left of that quota
 * (`sharePerClient`), so that something remains for other clients.
 */
const CANDLE_QUOTA = { clientsShare: 0.5, sharePerClient: 1 / 2 };
/**
 * A price isn't used if its time differs by more than this from the server's clock. Smaller differences can come from
 * an inaccurate clock of the exchange.
 */
const MAX_PRICE_AGE_MS = 120_000;

function createExchangePairs(pairs: readonly ListedPair[]): ExchangePairs {
  const now = Date.now();
  return new Map(
    pairs.flatMap((pair) => {
      const name = getCommonPairSymbol(null, pair.sym);
      const isStale = pair.at != null && pair.at > 0 && Math.abs(pair.at - now) >= MAX_PRICE_AGE_MS;
      return name ? [[name, isStale ? { ...pair, p: null, open: null } : pair] as const] : [];
    }),
  );
}

/** Loads and caches the pairs and current prices of all exchanges. */
export class ExchangeTickers {
  private readonly pairsCache = new AsyncCache<ExchangePairs>(PAIRS_CACHE_MS, EXCHANGE_LIST.length);
  private readonly priceCache = new AsyncCache<VenueQuote>(PRICE_CACHE_MS, MAX_CACHED_PRICES);
  /**
   * The exchanges and single pairs that aren't requested for a while, for example because the last request took too
   * long or returned invalid data.
   */
  private readonly backoffs = new BackoffTracker();
  private readonly priceRequests = new RateLimiter(MAX_SINGLE_PRICES, 2 * SECOND);

  private readonly quotas: DataSourceQuotas;

  readonly outliers = new OutlierExchanges();
  readonly adapters: Adapters;

  constructor(fetchJson: FetchJson, unlimited = false) {
    this.quotas = new DataSourceQuotas(
      () => (unlimited ? Infinity : CANDLE_QUOTA.clientsShare),
      CANDLE_QUOTA.sharePerClient,
    );
    this.adapters = createExchangeAdapters(async (url, ...options) => {
      this.quotas.addUsage(new URL(url));
      return fetchJson(url, ...options);
    });
  }

  /** Whether the current client has used up its quota for this exchange's candles. */
  isQuotaUsedUp(ex: ExchangeId): boolean {
    return !this.quotas.hasQuota(new URL(`https://${DATA_SOURCE_HOSTS[ex]}`), 0);
  }

  /** Returns the pairs of all exchanges. The value is null for exchanges that don't respond. */
  async loadAllPairs(maxAgeMs = PAIRS_CACHE_MS): Promise<ReadonlyMap<ExchangeId, ExchangePairs | null>> {
    const requests = EXCHANGE_LIST.map(([ex]) => this.loadPairs(ex, maxAgeMs).catch(() => null));
    const results = await getResultsWithin(requests, EXCHANGE_TIMEOUT_MS);
    return new Map(EXCHANGE_LIST.map(([ex], place) => [ex, results[place] ?? null]));
  }

  async loadPrice({ ex, sym }: Venue): Promise<VenueQuote> {
    if (ex === LIST_ONLY_EXCHANGE) {
      const { p = null, open = null } =
        (await this.loadPairs(ex, PRICE_CACHE_MS)).get(getCommonPairSymbol(null, sym) ?? '') ?? {};
      return { p, open };
    }
    return this.getCached(this.priceCache, `${ex}:${sym}`, () => {
      this.priceRequests.add('');
      return this.adapters[ex].ticker(sym);
    });
  }

  /**
   * Whether so many single prices were requested recently that it takes fewer requests to load the exchanges' complete
   * price lists.
   */
  get hasManyTickerRequests(): boolean {
    return this.priceRequests.isLimitReached('');
  }

  private loadPairs(ex: ExchangeId, maxAgeMs: number): Promise<ExchangePairs> {
    return this.getCached(
      this.pairsCache,
      ex,
      async () => createExchangePairs(await this.adapters[ex].symbols()),
      maxAgeMs,
    );
  }

  private async getCached<T>(
    cache: AsyncCache<T>,
    name: string,
    load: () => Promise<T>,
    maxAgeMs?: number,
  ): Promise<T> {
    if (this.backoffs.isActive(name)) throw new Error(`${name} failed a moment ago`);
    return runEvenIfClientDisconnects(() => cache.get(name, () => this.withBackoff(name, load()), maxAgeMs));
  }

  /**
   * Waits for a request to an exchange. If the request fails or takes longer than the timeout, later requests for the
   * same data fail at once for a while, so that they don't have to wait, too.
   */
  private async withBackoff<T>(name: string, request: Promise<T>): Promise<T> {
    const timer = setTimeout(() => this.backoffs.start(name, UNREACHABLE_PAUSE_MS), EXCHANGE_TIMEOUT_MS);
    try {
      const answer = await request;
      this.backoffs.clear(name);
      return answer;
    } catch (error) {
      if (!(error instanceof DataSourceUnavailableError)) this.backoffs.start(name);
      throw error;
    } finally {
      clearTimeout(timer);
    }
  }
}
