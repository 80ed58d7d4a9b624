/**
 * The change of the day. It counts from the midnight at which the diary closes its days, and for what is held from that
 * very close: the same coin stands in quotes, over charts and among the assets, and has changed by one figure today.
 */
import { getKnownPrice } from '../../diary/days/merge-day-records';
import { getOrCompute } from '../../diary/document/get-or-compute';
import { engine } from '../../diary/engine';
import { requireComputedDiary } from '../../diary/opening/open-diary';
import type { DayRecord, EpochMilliseconds } from '../../diary/types';
import { addDays, dayNow, dayStartMs } from '../../foundation/time/days';
import { DAY } from '../../foundation/time/durations';
import { positiveOrNull } from '../../foundation/type-guards';
import type { Candle, MarketKey, QuoteEntry } from '../../market/types';

interface DayBase {
  day: EpochMilliseconds;
  o: number;
}

const bases = new Map<MarketKey, DayBase>();

/** The midnight that today's change counts from. */
export function getLastMidnight(): EpochMilliseconds {
  return dayStartMs(dayNow());
}

/** The prices that a closed day knows, by market: one that is only worked out tells nothing of today. Every tick asks for all. */
function closesOf(day: DayRecord): ReadonlyMap<MarketKey | null, number | null> {
  const closes = new Map<MarketKey | null, number | null>();
  for (const asset of requireComputedDiary().doc.assets) {
    const key = engine.mk(asset);
    const known = getKnownPrice(day, asset.id);
    if (known && !closes.has(key)) closes.set(key, known.p);
  }
  return closes;
}

function closedAt(key: MarketKey): number | null {
  const last = engine.get()?.days.at(-1);
  if (last?.d !== addDays(dayNow(), -1)) return null;
  return getOrCompute(requireComputedDiary(), 'closes-by-market', () => closesOf(last)).get(key) ?? null;
}

/** The price that today's change counts from; null until it is known. */
export function dayOpen(key: MarketKey): number | null {
  const base = bases.get(key);
  return closedAt(key) ?? (base?.day === getLastMidnight() ? base.o : null);
}

export function storeDayOpenPrice(key: MarketKey, day: EpochMilliseconds, o: number): void {
  bases.set(key, { day, o });
}

/** The close of the candle before the moment, else the open of the one that begins there. */
export function findPriceAtMoment(
  candles: readonly Pick<Candle, 't' | 'o' | 'c'>[],
  t: EpochMilliseconds,
  length: EpochMilliseconds,
): number {
  const before = candles.find((candle) => candle.t === t - length);
  const own = candles.find((candle) => candle.t === t);
  return positiveOrNull(before?.c) ?? positiveOrNull(own?.o) ?? 0;
}

export function dayBase(days: readonly Pick<Candle, 't' | 'o' | 'c'>[], midnight: EpochMilliseconds): number {
  return findPriceAtMoment(days, midnight, DAY);
}

/** A fraction; null until it is known. That of 24 hours is no stand-in: it often has the other sign. */
export function dayChange(key: MarketKey, quote: QuoteEntry | undefined): number | null {
  const base = quote && quote.p > 0 ? dayOpen(key) : null;
  return quote && base ? quote.p / base - 1 : null;
}
