import { averageQuotes } from '../../src/market/average/average';
import { fetchAverageCandles, preferFastExchanges } from '../../src/market/average/average-candles';
import { type ExchangeId, EXCHANGE_LIST } from '../../src/market/exchanges/exchanges';
import { getCandleStart, getTimeframeLengthMs } from '../../src/market/bars/timeframes';
import type { Candles } from '../../src/market/types';
import { createEventLoopYielder } from '../database/event-loop-yielder';
import { AsyncCache } from '../async-cache';
import { HttpError } from '../requests/kit/http-error';
import { ConcurrencyLimiter } from '../requests/load-control/concurrency-limiter';
import { CandlePageCache, type CandleRange } from './candle-page-cache';
import type { Venue, ExchangeTickers } from './exchange-tickers';

const CACHE_MS = 3000;
const MAX_CACHE_MS = 45_000;
const MAX_CACHED_CANDLES = 100_000;
/**
 * How many lists of candles may be loaded at the same time, in total and per client. Up to 20 further requests of a
 * client wait instead of being refused, because several users behind one network address may have just opened the app.
 */
const CONCURRENCY = { maxRunning: 16, maxRunningPerClient: 4 };
const BACKGROUND_CONCURRENCY = { maxRunning: 8, maxRunningPerClient: 2, maxWaitingPerClient: 120 };

/**
 * The fewest exchanges from which average candles are calculated when rate limits exclude some. If fewer exchanges have
 * a plausible price for the pair, none of them may be excluded. With fewer exchanges than that, the request is refused.
 * Exchanges that fail for other reasons aren't counted as excluded.
 */
const MIN_EXCHANGES = 3;

function createBusyError(): HttpError {
  return new HttpError(429, 'busy', 'The exchanges have been asked enough from here for now');
}

/** Loads and caches candles: the average candles of all exchanges, and the candles of MEXC. */
export class CandleCache {
  private readonly cache = new AsyncCache<Candles>(MAX_CACHE_MS, MAX_CACHED_CANDLES, {
    weight: ({ length }) => length + 1,
  });
  private readonly limiter = new ConcurrencyLimiter(CONCURRENCY);
  private readonly backgroundLimiter = new ConcurrencyLimiter(BACKGROUND_CONCURRENCY);
  private readonly pages: CandlePageCache;

  constructor(private readonly tickers: ExchangeTickers) {
    this.pages = new CandlePageCache(tickers.adapters);
  }

  /**
   * Returns the average candles of a pair. `maxAgeMs` is how old a cached list may be, at most 45 seconds. Requests
   * with `maxAgeMs` count as background requests, of which fewer can run at the same time.
   */
  loadAverage(pair: string, wanted: CandleRange, maxAgeMs?: number): Promise<Candles> {
    const listExhausted = () => EXCHANGE_LIST.flatMap(([ex]) => (this.tickers.isQuotaUsedUp(ex) ? [ex] : []));
    // Without some exchanges the average differs, so it has a cache key of its own.
    const getCacheName = () => ['aggregate:', pair, ...listExhausted()].join(' ');
    return this.get(getCacheName, wanted, maxAgeMs, (range) => this.computeAverage(pair, range, listExhausted()));
  }

  async loadMexc(symbol: string, wanted: CandleRange): Promise<Candles> {
    const getCacheName = () => {
      if (this.tickers.isQuotaUsedUp('mexc')) throw createBusyError();
      return symbol;
    };
    return this.get(getCacheName, wanted, undefined, (range) => this.pages.read({ ex: 'mexc', sym: symbol }, range));
  }

  /**
   * Loads candles for a range that is extended to whole candles, so that requests shortly after one another can share
   * them.
   * A request may have to wait until others are finished. `getMarket` is called again afterwards, because the client
   * may have used up its quota for an exchange by then.
   */
  private async get(
    getMarket: () => string,
    { tf, from, to }: CandleRange,
    maxAgeMs: number | undefined,
    load: (range: CandleRange) => Promise<Candles>,
  ): Promise<Candles> {
    const now = Date.now();
    const range = {
      tf,
      from: getCandleStart(from, tf),
      to: getCandleStart(Math.min(to, now + 1) - 1, tf) + getTimeframeLengthMs(tf),
    };
    const key = () => `${getMarket()}/${tf}/${range.from}/${range.to}`;
    const candles = await this.cache.getWithLimiter(
      maxAgeMs === undefined ? this.limiter : this.backgroundLimiter,
      key,
      () => load(range),
      Math.min(maxAgeMs ?? CACHE_MS, MAX_CACHE_MS),
    );
    const candlesInRange: Candles = candles.filter(({ t }) => t >= from && t < to);
    if (candles.partial) candlesInRange.partial = true;
    return candlesInRange;
  }

  private async computeAverage(
    pair: string,
    range: CandleRange,
    listExhausted: readonly ExchangeId[],
  ): Promise<Candles> {
    const yieldToOthers = createEventLoopYielder();
    const lists = [...(await this.tickers.loadAllPairs())];
    await yieldToOthers();
    const listed = lists.flatMap(([ex, list]) => {
      const found = list?.get(pair);
      return found ? [{ ex, sym: found.sym, p: found.p }] : [];
    });
    if (listed.length === 0) {
      const unknown = lists.filter(([, list]) => !list).length;
      if (unknown > lists.length / 2) throw new HttpError(502, 'source', 'The exchanges did not answer');
      throw new HttpError(400, 'bad_symbol', `No exchange lists ${pair}`);
    }
    // An exchange whose price is an outlier probably uses the ticker for another coin, so its candles are left out.
    const { outliers, adapters } = this.tickers;
    const withoutOutliers = listed.filter(({ ex }) => !outliers.listUnconfirmed(pair).includes(ex));
    const { excluded } = averageQuotes(withoutOutliers);
    const agreeing = withoutOutliers.filter(({ ex }) => !excluded.includes(ex));
    const usable = agreeing.length > 0 ? agreeing : withoutOutliers;
    const available = usable.filter(({ ex }) => !listExhausted.includes(ex));
    if (available.length < Math.min(MIN_EXCHANGES, usable.length)) throw createBusyError();
    const chosen = preferFastExchanges(available, range.tf, range, adapters);
    let busyCount = 0;
    const read = (venue: Venue): Promise<Candles> =>
      this.pages.read(venue, range).catch((error: unknown) => {
        if (error instanceof HttpError) busyCount += 1;
        throw error;
      });
    const candles = await fetchAverageCandles(chosen, range.tf, range, adapters, read);
    if (chosen.length - busyCount < Math.min(MIN_EXCHANGES, chosen.length)) throw createBusyError();
    // Clients treat a gap as a time without trades and store it permanently, so incomplete candles aren't returned.
    if (candles.partial) throw new HttpError(502, 'source', 'The exchanges did not answer in full');
    return candles;
  }
}
