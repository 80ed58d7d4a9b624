import { meanQuotes } from '../../src/market/average/average';
import { fetchAverageCandles, selectFastVenues } from '../../src/market/average/average-candles';
import { type ExchangeId, LIST } from '../../src/market/exchanges/exchanges';
import { align, getTimeframeLength } from '../../src/market/bars/timeframes';
import type { Candles } from '../../src/market/types';
import { createYielder } from '../database/yielder';
import { AsyncCache } from '../async-cache';
import { HttpError } from '../requests/kit/http-error';
import { ConcurrencyLimiter } from '../requests/waiting/concurrency-limiter';
import { CandlePageCache, type CandleRange } from './candle-pages';
import type { Venue, ExchangeTickers } from './exchange-tickers';

const FRESH_MS = 3000;
const OLDEST_MS = 45_000;
const CANDLES_HELD = 100_000;
/**
 * How many lists of candles may be loaded at the same time, in total and per client. The limit per client is low, but
 * many may wait, because several users who have just opened the app can share an address.
 */
const AWAITED = { atOnce: 16, ofOne: 4 };
const BACKGROUND = { atOnce: 8, ofOne: 2, waiting: 120 };

/** An average needs at least this many exchanges, if that many list the pair. */
const ENOUGH = 3;

function askedEnough(): HttpError {
  return new HttpError(429, 'busy', 'The exchanges have been asked enough from here for now');
}

/** Loads and caches candles: averages of all exchanges, and those of MEXC. */
export class CandleCache {
  private readonly recent = new AsyncCache<Candles>(OLDEST_MS, CANDLES_HELD, { weight: ({ length }) => length + 1 });
  private readonly awaited = new ConcurrencyLimiter(AWAITED);
  private readonly background = new ConcurrencyLimiter(BACKGROUND);
  private readonly pages: CandlePageCache;

  constructor(private readonly venues: ExchangeTickers) {
    this.pages = new CandlePageCache(venues.adapters);
  }

  /**
   * Returns the average candles of a pair. `maxAgeMs` is how old a cached list may be. Requests that set it have lower
   * priority.
   */
  loadAverage(pair: string, wanted: CandleRange, maxAgeMs?: number): Promise<Candles> {
    const listExhausted = () => LIST.flatMap(([ex]) => (this.venues.isQuotaUsedUp(ex) ? [ex] : []));
    // Without some exchanges the average differs, so it has a cache key of its own.
    const getCacheName = () => ['aggregate:', pair, ...listExhausted()].join(' ');
    return this.get(getCacheName, wanted, maxAgeMs, (range) => this.makeAverage(pair, range, listExhausted()));
  }

  async mexc(symbol: string, wanted: CandleRange): Promise<Candles> {
    const getCacheName = () => {
      if (this.venues.isQuotaUsedUp('mexc')) throw askedEnough();
      return symbol;
    };
    return this.get(getCacheName, wanted, undefined, (range) => this.pages.read({ ex: 'mexc', sym: symbol }, range));
  }

  /**
   * Loads complete candles, so that requests shortly after one another can share them.
   * `getMarket` is called again after the wait, because the client may have used up its quota for an exchange by then.
   */
  private async get(
    getMarket: () => string,
    { tf, from, to }: CandleRange,
    maxAgeMs: number | undefined,
    load: (range: CandleRange) => Promise<Candles>,
  ): Promise<Candles> {
    const now = Date.now();
    const range = { tf, from: align(from, tf), to: align(Math.min(to, now + 1) - 1, tf) + getTimeframeLength(tf) };
    const key = () => `${getMarket()}/${tf}/${range.from}/${range.to}`;
    const candles = await this.recent.getWithLimiter(
      maxAgeMs === undefined ? this.awaited : this.background,
      key,
      () => load(range),
      Math.min(maxAgeMs ?? FRESH_MS, OLDEST_MS),
    );
    const candlesInRange: Candles = candles.filter(({ t }) => t >= from && t < to);
    if (candles.partial) candlesInRange.partial = true;
    return candlesInRange;
  }

  private async makeAverage(pair: string, range: CandleRange, listExhausted: readonly ExchangeId[]): Promise<Candles> {
    const yieldToOthers = createYielder();
    const lists = [...(await this.venues.all())];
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
    const { outliers: outliers, adapters } = this.venues;
    const withoutOutliers = listed.filter(({ ex }) => !outliers.of(pair).includes(ex));
    const { excluded } = meanQuotes(withoutOutliers);
    const agreeing = withoutOutliers.filter(({ ex }) => !excluded.includes(ex));
    const usable = agreeing.length > 0 ? agreeing : withoutOutliers;
    const available = usable.filter(({ ex }) => !listExhausted.includes(ex));
    if (available.length < Math.min(ENOUGH, usable.length)) throw askedEnough();
    const chosen = selectFastVenues(available, range.tf, range, adapters);
    let busyCount = 0;
    const read = (venue: Venue): Promise<Candles> =>
      this.pages.read(venue, range).catch((error: unknown) => {
        if (error instanceof HttpError) busyCount += 1;
        throw error;
      });
    const candles = await fetchAverageCandles(chosen, range.tf, range, adapters, read);
    if (chosen.length - busyCount < Math.min(ENOUGH, chosen.length)) throw askedEnough();
    // Clients treat a gap as a time without trades and store it permanently, so incomplete candles aren't returned.
    if (candles.partial) throw new HttpError(502, 'source', 'The exchanges did not answer in full');
    return candles;
  }
}
