/**
 * Fetches what a stock cost on a day before its stored candles begin. The form of an operation suggests this price, and
 * the check for splits compares it with the price of the last purchase.
 */
import type { Asset, Day, EpochMilliseconds } from '../../diary/types';
import { isOlderThan } from '../../foundation/time/age';
import { DAY, MINUTE } from '../../foundation/time/durations';
import { on } from '../../foundation/bus';
import { TRADINGVIEW } from '../../market/archive/instruments';
import { candles } from '../../market/candles';
import { yahoo } from '../../market/shares/yahoo';
import type { ShareSplit } from '../../market/types';

/**
 * How long before the end of the day the requested candles begin. The period is long enough to contain a trading day
 * even after a long holiday.
 */
const LONGEST_CLOSURE = 10 * DAY;
const RETRY_INTERVAL = 10 * MINUTE;

interface HistoricalClose {
  /** The closing price in the stock's own currency, adjusted for all later share splits. */
  p: number;
  /** All share splits since the day of the price. Some earlier splits may be included. */
  splits: readonly ShareSplit[];
}

/** Null when the source has no price of that day or doesn't know the stock, undefined when the source didn't answer. */
type HistoricalCloseResult = HistoricalClose | null | undefined;

const cachedResults = new Map<string, { at: EpochMilliseconds; answer: Promise<HistoricalCloseResult> }>();
on('net:online', () => cachedResults.forEach((one) => (one.at = 0)));

async function requestHistoricalClose(ticker: string, day: Day): Promise<HistoricalCloseResult> {
  const { yf } = candles.instrument(TRADINGVIEW, ticker);
  if (!yf) return null;
  const end = Date.parse(day) + DAY;
  try {
    const rows = await yahoo.history(yf, '1D', end - LONGEST_CLOSURE);
    const p = rows.findLast(([t]) => t < end)?.[4];
    return p ? { p, splits: rows.splits ?? [] } : null;
  } catch {
    return undefined;
  }
}

/** Fetches the closing price of a day that is older than the stock's stored candles. Results are cached. */
export async function fetchHistoricalStockClose({ tv }: Asset, day: Day): Promise<HistoricalCloseResult> {
  if (!tv) return null;
  const cacheKey = `${tv} ${day}`;
  const cached = cachedResults.get(cacheKey);
  if (cached && (!isOlderThan(cached.at, RETRY_INTERVAL) || (await cached.answer) !== undefined)) return cached.answer;
  const result = requestHistoricalClose(tv, day);
  cachedResults.set(cacheKey, { at: Date.now(), answer: result });
  return result;
}
