import { MINUTE } from '../../src/foundation/time/durations';
import { getCandleStart, getTimeframeLengthMs } from '../../src/market/bars/timeframes';
import type { ExchangeAdapter } from '../../src/market/exchanges/adapters/adapter';
import { EXCHANGE_NAMES } from '../../src/market/exchanges/exchanges';
import { fetchCandlesFromAdapter } from '../../src/market/exchanges/venue-candles';
import type { Candle, Candles, Timeframe } from '../../src/market/types';
import { AsyncCache } from '../async-cache';
import type { Adapters, Venue } from './exchange-tickers';

export interface CandleRange {
  tf: Timeframe;
  from: number;
  to: number;
}

/**
 * How long a response with unfinished candles is cached. The time is short, because `CandleCache` also caches the lists
 * that are built from such responses.
 */
const UNFINISHED_CACHE_MS = 1000;
const FINISHED_CACHE_MS = 5 * MINUTE;
/**
 * How many of the last finished candles are cached as briefly as the unfinished one, because an exchange may still
 * correct them.
 */
const CORRECTABLE_CANDLES = 2;
const MAX_CACHED_CANDLES = 300_000;

/**
 * Loads and caches the candles of exchanges in pages. Charts begin at different times, but their requests are extended
 * to the same pages, so that all charts share them. A short range is loaded by itself and isn't cached here.
 */
export class CandlePageCache {
  private readonly pages = new AsyncCache<Candle[]>(FINISHED_CACHE_MS, MAX_CACHED_CANDLES, {
    weight: ({ length }) => length + 1,
  });

  constructor(private readonly adapters: Adapters) {}

  async read({ ex, sym }: Venue, { tf, from, to }: CandleRange): Promise<Candles> {
    const adapter: ExchangeAdapter = this.adapters[ex];
    const now = Date.now();
    const candleMs = getTimeframeLengthMs(tf);
    const pageMs = candleMs * (adapter.perPage?.(tf, from) ?? adapter.max);
    const currentCandleEnd = getCandleStart(now, tf) + candleMs;
    const fetchCandles = (usedAdapter: ExchangeAdapter, start: number, end: number) =>
      fetchCandlesFromAdapter(usedAdapter, EXCHANGE_NAMES[ex] ?? ex, sym, tf, start, end);
    // A short range is loaded directly, because a whole page would cost more.
    if ((adapter.latestOnly ? 2 * (now - from) : to - from) < pageMs) return fetchCandles(adapter, from, to);

    const klines: ExchangeAdapter['klines'] = (symbol, _tf, start, end) => {
      const isFinal = end <= now - CORRECTABLE_CANDLES * candleMs;
      const key = [ex, symbol, tf, start, end, isFinal].join();
      return this.pages.get(
        key,
        () => adapter.klines(symbol, tf, start, end),
        isFinal ? FINISHED_CACHE_MS : UNFINISHED_CACHE_MS,
      );
    };
    const [start, end] = adapter.latestOnly
      ? [currentCandleEnd - pageMs, currentCandleEnd]
      : [Math.floor(from / pageMs) * pageMs, Math.min(Math.ceil(to / pageMs) * pageMs, currentCandleEnd)];
    const candles = await fetchCandles({ ...adapter, klines }, start, end);
    const candlesInRange: Candles = candles.filter(({ t }) => t >= from && t < to);
    if (candles.partial) candlesInRange.partial = true;
    return candlesInRange;
  }
}
