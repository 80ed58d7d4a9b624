/** The change of the day, counted from the same base as the day's candle, so that a row and a chart never disagree. */
import type { Ms } from '../../diary/types';
import { DAY } from '../../foundation/time/durations';
import { positiveOrNull } from '../../foundation/untrusted';
import type { Candle, MarketKey, QuoteEntry } from '../../market/types';

interface DayBase {
  day: Ms;
  o: number;
}

/** Markets count their days in UTC. */
const bases = new Map<MarketKey, DayBase>();

export function utcDay(t: Ms): Ms {
  return Math.floor(t / DAY) * DAY;
}

/** The price that today's change counts from; null until it is known. */
export function dayOpen(key: MarketKey): number | null {
  const base = bases.get(key);
  return base?.day === utcDay(Date.now()) ? base.o : null;
}

export function keepDayOpen(key: MarketKey, day: Ms, o: number): void {
  bases.set(key, { day, o });
}

/** A new UTC day has begun since its base was found. */
export function isOutdated(key: MarketKey): boolean {
  return bases.has(key) && dayOpen(key) === null;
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

/** A fraction; null when nothing is known. */
export function dayChange(key: MarketKey, quote: QuoteEntry | undefined): number | null {
  if (!quote) return null;
  const base = dayOpen(key) ?? positiveOrNull(quote.open);
  return quote.p > 0 && base ? quote.p / base - 1 : (quote.ch24 ?? null);
}
