/**
 * Splits the hours that contain a local midnight. The exchanges' hourly candles begin at full hours in UTC, but
 * midnight in India is at 18:30 UTC. Such an hour is stored as two candles, so that each day ends with the price of its
 * own midnight.
 */
import { addDays, getEndOfDay, formatIsoDay } from '../../foundation/time/days';
import { isOlderThan } from '../../foundation/time/age';
import { DAY, HOUR } from '../../foundation/time/durations';
import { sortAndDedupeByTime } from '../../foundation/lists';
import { copyPartialFlag } from '../bars/candle-rows';
import type { Candle, Candles } from '../types';

/** Hours older than this aren't split, because some exchanges no longer return 15-minute candles for them. */
const MAX_SPLIT_AGE = 100 * DAY;

export const getStartOfHour = (t: number): number => Math.floor(t / HOUR) * HOUR;

export function shouldSplitHourAtMidnight(midnight: number): boolean {
  return midnight % HOUR > 0 && !isOlderThan(midnight, MAX_SPLIT_AGE);
}

/**
 * Returns the local midnights of a period that don't fall on a full UTC hour. Midnights older than `MAX_SPLIT_AGE` are
 * left out.
 */
export function listMidnightsBetweenFullHours(from: number, to: number): number[] {
  const midnights: number[] = [];
  let day = formatIsoDay(new Date(Math.max(getStartOfHour(from), Date.now() - MAX_SPLIT_AGE)));
  for (; getStartOfHour(getEndOfDay(day)) < to; day = addDays(day, 1))
    if (shouldSplitHourAtMidnight(getEndOfDay(day))) midnights.push(getEndOfDay(day));
  return midnights;
}

/**
 * Combines several candles into one that begins at `t`. If there are none, nothing was traded, so the new candle's
 * open, high, low and close are all `price`.
 */
function combineCandles(t: number, parts: readonly Candle[], price: number): Candle {
  const [first, last] = [parts[0], parts.at(-1)];
  if (!first || !last) return { t, o: price, h: price, l: price, c: price, v: 0 };
  const sources = Math.min(...parts.map((part) => part.sources ?? Infinity));
  return {
    t,
    o: first.o,
    h: Math.max(...parts.map(({ h }) => h)),
    l: Math.min(...parts.map(({ l }) => l)),
    c: last.c,
    v: null,
    ...(Number.isFinite(sources) && { sources }),
  };
}

/**
 * Builds two candles for the hour that contains a local midnight: one before midnight and one after it. `quarters` are
 * the 15-minute candles of this hour. If there are none, the result is empty.
 */
function splitAtMidnight(midnight: number, quarters: readonly Candle[]): Candle[] {
  const before = quarters.filter(({ t }) => t < midnight);
  const after = quarters.filter(({ t }) => t >= midnight);
  const price = before.at(-1)?.c ?? after[0]?.o;
  return price === undefined
    ? []
    : [combineCandles(getStartOfHour(midnight), before, price), combineCandles(midnight, after, price)];
}

type FetchMarketCandles = (tf: '1h' | '15m', from: number, to: number) => Promise<Candles>;

/**
 * Downloads a market's hourly candles. An hour that contains a local midnight is split in two, unless it is older than
 * `MAX_SPLIT_AGE` or has no 15-minute candles.
 */
export async function fetchHourlyCandlesSplitAtMidnight(
  fetchCandles: FetchMarketCandles,
  from: number,
  to: number,
): Promise<Candles> {
  const midnights = listMidnightsBetweenFullHours(from, to);
  const [first, last] = [midnights[0], midnights.at(-1)];
  if (first === undefined || last === undefined) return fetchCandles('1h', from, to);
  const [hours, quarters] = await Promise.all([
    fetchCandles('1h', from, to),
    fetchCandles('15m', getStartOfHour(first), Math.min(Date.now() + 1, getStartOfHour(last) + HOUR)),
  ]);
  const byHour = new Map<number, Candle[]>(midnights.map((midnight) => [getStartOfHour(midnight), []]));
  for (const quarter of quarters) byHour.get(getStartOfHour(quarter.t))?.push(quarter);
  const parts = midnights.flatMap((midnight) => splitAtMidnight(midnight, byHour.get(getStartOfHour(midnight)) ?? []));
  const replaced = new Set(parts.map(({ t }) => t));
  return copyPartialFlag<Candles>(
    sortAndDedupeByTime([...hours.filter(({ t }) => !replaced.has(t)), ...parts]),
    hours,
    quarters,
  );
}
