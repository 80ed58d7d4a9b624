/**
 * The change of a market's price since midnight. If the diary has a closing price of yesterday for the market, the
 * change counts from this price. So quotes, charts and the asset list all show the same change.
 */
import { getKnownPrice } from '../../diary/days/merge-day-records';
import { getOrCompute } from '../../diary/document/get-or-compute';
import { engine } from '../../diary/engine';
import { requireComputedDiary } from '../../diary/opening/open-diary';
import type { DayRecord, EpochMilliseconds } from '../../diary/types';
import { addDays, getToday, getStartOfDay } from '../../foundation/time/days';
import { DAY } from '../../foundation/time/durations';
import { positiveOrNull } from '../../foundation/type-guards';
import type { Candle, MarketKey, QuoteEntry } from '../../market/types';

interface MidnightPrice {
  midnight: EpochMilliseconds;
  price: number;
}

const midnightPrices = new Map<MarketKey, MidnightPrice>();

/** The last local midnight, from which today's change counts. */
export function getLastMidnight(): EpochMilliseconds {
  return getStartOfDay(getToday());
}

/**
 * The stored prices of a closed day by market. The caller caches the result, because it is needed at every price
 * update.
 */
function listClosesByMarket(day: DayRecord): ReadonlyMap<MarketKey | null, number | null> {
  const closes = new Map<MarketKey | null, number | null>();
  for (const asset of requireComputedDiary().doc.assets) {
    const key = engine.mk(asset);
    const known = getKnownPrice(day, asset.id);
    if (known && !closes.has(key)) closes.set(key, known.p);
  }
  return closes;
}

function getYesterdaysClose(key: MarketKey): number | null {
  const last = engine.get()?.days.at(-1);
  if (last?.d !== addDays(getToday(), -1)) return null;
  return getOrCompute(requireComputedDiary(), 'closes-by-market', () => listClosesByMarket(last)).get(key) ?? null;
}

/** The price of a market at the last midnight, from which today's change counts; null until it is known. */
export function getMidnightPrice(key: MarketKey): number | null {
  const stored = midnightPrices.get(key);
  return getYesterdaysClose(key) ?? (stored?.midnight === getLastMidnight() ? stored.price : null);
}

export function cacheMidnightPrice(marketKey: MarketKey, midnight: EpochMilliseconds, price: number): void {
  midnightPrices.set(marketKey, { midnight, price });
}

/**
 * The close of the candle that ends at `moment`, else the open of the candle that begins at `moment`. Returns 0 if
 * there is neither.
 */
export function findPriceAtMomentOrZero(
  candles: readonly Pick<Candle, 't' | 'o' | 'c'>[],
  moment: EpochMilliseconds,
  candleLengthMs: EpochMilliseconds,
): number {
  const candleUntilMoment = candles.find((candle) => candle.t === moment - candleLengthMs);
  const candleFromMoment = candles.find((candle) => candle.t === moment);
  return positiveOrNull(candleUntilMoment?.c) ?? positiveOrNull(candleFromMoment?.o) ?? 0;
}

/** The price at midnight from daily candles; 0 when it is unknown. */
export function findMidnightPriceInCandles(
  dailyCandles: readonly Pick<Candle, 't' | 'o' | 'c'>[],
  midnight: EpochMilliseconds,
): number {
  return findPriceAtMomentOrZero(dailyCandles, midnight, DAY);
}

/**
 * The change since midnight as a fraction; null until it is known. The change over 24 hours can't replace it, because
 * it often has the other sign.
 */
export function getMarketChangeToday(key: MarketKey, quote: QuoteEntry | undefined): number | null {
  const midnightPrice = quote && quote.p > 0 ? getMidnightPrice(key) : null;
  return quote && midnightPrice ? quote.p / midnightPrice - 1 : null;
}
