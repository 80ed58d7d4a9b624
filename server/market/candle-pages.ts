import { MINUTE } from '../../src/foundation/time/durations';
import { align, getTimeframeLength } from '../../src/market/bars/timeframes';
import type { ExchangeAdapter } from '../../src/market/exchanges/adapters/adapter';
import { NAMES } from '../../src/market/exchanges/exchanges';
import { fetchVenueCandles } from '../../src/market/exchanges/venue-candles';
import type { Candle, Candles, Timeframe } from '../../src/market/types';
import { AsyncCache } from '../async-cache';
import type { Adapters, Venue } from './exchange-tickers';

export interface CandleRange {
  tf: Timeframe;
  from: number;
  to: number;
}

/** For what still changes: what is made of it is kept for a moment, too. */
const FRESH_MS = 1000;
const PAST_MS = 5 * MINUTE;
/** An exchange may correct a candle right after its end. */
const SETTLED_CANDLES = 2;
const CANDLES_HELD = 300_000;

/**
 * What the exchanges tell of the past is the same for everybody, but every chart begins and ends at another moment. So a
 * long span is read in pages that begin where everybody's do, and each page is asked for and read once.
 */
export class CandlePageCache {
  private readonly pages = new AsyncCache<Candle[]>(PAST_MS, CANDLES_HELD, { weight: ({ length }) => length + 1 });

  constructor(private readonly adapters: Adapters) {}

  async read({ ex, sym }: Venue, { tf, from, to }: CandleRange): Promise<Candles> {
    const adapter: ExchangeAdapter = this.adapters[ex];
    const now = Date.now();
    const length = getTimeframeLength(tf);
    const page = length * (adapter.perPage?.(tf, from) ?? adapter.max);
    const runningEnd = align(now, tf) + length;
    const read = (by: ExchangeAdapter, start: number, end: number) =>
      fetchVenueCandles(by, NAMES[ex] ?? ex, sym, tf, start, end);
    // A short span costs less by itself.
    if ((adapter.latestOnly ? 2 * (now - from) : to - from) < page) return read(adapter, from, to);

    const klines: ExchangeAdapter['klines'] = (symbol, _tf, start, end) => {
      const settled = end <= now - SETTLED_CANDLES * length;
      const key = [ex, symbol, tf, start, end, settled].join();
      return this.pages.get(key, () => adapter.klines(symbol, tf, start, end), settled ? PAST_MS : FRESH_MS);
    };
    const [start, end] = adapter.latestOnly
      ? [runningEnd - page, runningEnd]
      : [Math.floor(from / page) * page, Math.min(Math.ceil(to / page) * page, runningEnd)];
    const candles = await read({ ...adapter, klines }, start, end);
    const inside: Candles = candles.filter(({ t }) => t >= from && t < to);
    if (candles.partial) inside.partial = true;
    return inside;
  }
}
