/**
 * The change of the day. It counts from the midnight at which the diary closes its days, and for what is held from that
 * very close: the same coin stands in quotes, over charts and among the assets, and has changed by one figure today.
 */
import { knownPrice } from '../../diary/days/known';
import { memoized } from '../../diary/document/memoized';
import { engine } from '../../diary/engine';
import { openBook } from '../../diary/opening/open';
import type { DayRecord, Ms } from '../../diary/types';
import { addDays, dayNow, dayStartMs } from '../../foundation/time/days';
import { DAY } from '../../foundation/time/durations';
import { positiveOrNull } from '../../foundation/untrusted';
import type { Candle, MarketKey, QuoteEntry } from '../../market/types';

interface DayBase {
  day: Ms;
  o: number;
}

const bases = new Map<MarketKey, DayBase>();

/** The midnight that today's change counts from. */
export function lastMidnight(): Ms {
  return dayStartMs(dayNow());
}

/** The prices that a closed day knows, by market: one that is only worked out tells nothing of today. Every tick asks for all. */
function closesOf(day: DayRecord): ReadonlyMap<MarketKey | null, number | null> {
  const closes = new Map<MarketKey | null, number | null>();
  for (const asset of openBook().doc.assets) {
    const key = engine.mk(asset);
    const known = knownPrice(day, asset.id);
    if (known && !closes.has(key)) closes.set(key, known.p);
  }
  return closes;
}

function closedAt(key: MarketKey): number | null {
  const last = engine.get()?.days.at(-1);
  if (last?.d !== addDays(dayNow(), -1)) return null;
  return memoized(openBook(), 'closes-by-market', () => closesOf(last)).get(key) ?? null;
}

/** The price that today's change counts from; null until it is known. */
export function dayOpen(key: MarketKey): number | null {
  const base = bases.get(key);
  return closedAt(key) ?? (base?.day === lastMidnight() ? base.o : null);
}

export function keepDayOpen(key: MarketKey, day: Ms, o: number): void {
  bases.set(key, { day, o });
}

/** The close of the candle before the moment, else the open of the one that begins there. */
export function baseAt(candles: readonly Pick<Candle, 't' | 'o' | 'c'>[], t: Ms, length: Ms): number {
  const before = candles.find((candle) => candle.t === t - length);
  const own = candles.find((candle) => candle.t === t);
  return positiveOrNull(before?.c) ?? positiveOrNull(own?.o) ?? 0;
}

export function dayBase(days: readonly Pick<Candle, 't' | 'o' | 'c'>[], midnight: Ms): number {
  return baseAt(days, midnight, DAY);
}

/** A fraction; null until it is known. That of 24 hours is no stand-in: it often has the other sign. */
export function dayChange(key: MarketKey, quote: QuoteEntry | undefined): number | null {
  const base = quote && quote.p > 0 ? dayOpen(key) : null;
  return quote && base ? quote.p / base - 1 : null;
}
