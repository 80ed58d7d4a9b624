/**
 * Exchanges begin their hours with those of UTC, and midnight may lie within one: in India at
 * its half, in Nepal at its first quarter. That hour is kept in two parts, so each day ends at the price of its own midnight.
 */
import { addDays, dayEndMs, isoDate } from '../../foundation/time/days';
import { isOlderThan } from '../../foundation/time/age';
import { DAY, HOUR } from '../../foundation/time/durations';
import { byTime } from '../../foundation/lists';
import { copyPartialFlag } from '../bars/candle-rows';
import type { Candle, Candles } from '../types';

/** Some exchanges tell quarters of an hour no longer; of an earlier day, the hour's end has to do. */
const KEPT_IN_PARTS = 100 * DAY;

export const startOfHour = (t: number): number => Math.floor(t / HOUR) * HOUR;

export function isHourSplitAtMidnight(midnight: number): boolean {
  return midnight % HOUR > 0 && !isOlderThan(midnight, KEPT_IN_PARTS);
}

/** The midnights that lie within an hour, of all hours that have a part between two moments. */
export function listMidnightsWithinHours(from: number, to: number): number[] {
  const midnights: number[] = [];
  let day = isoDate(new Date(Math.max(startOfHour(from), Date.now() - KEPT_IN_PARTS)));
  for (; startOfHour(dayEndMs(day)) < to; day = addDays(day, 1))
    if (isHourSplitAtMidnight(dayEndMs(day))) midnights.push(dayEndMs(day));
  return midnights;
}

/** One candle of several; nobody traded when there are none, and the price stood. */
function joined(t: number, parts: readonly Candle[], price: number): Candle {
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

/** The hour of a midnight, as it was before it and after it. */
function inTwo(midnight: number, quarters: readonly Candle[]): Candle[] {
  const before = quarters.filter(({ t }) => t < midnight);
  const after = quarters.filter(({ t }) => t >= midnight);
  const price = before.at(-1)?.c ?? after[0]?.o;
  return price === undefined ? [] : [joined(startOfHour(midnight), before, price), joined(midnight, after, price)];
}

type Ask = (tf: '1h' | '15m', from: number, to: number) => Promise<Candles>;

/** A market's hours, each of them within one day. */
export async function fetchHoursSplitAtMidnight(ask: Ask, from: number, to: number): Promise<Candles> {
  const midnights = listMidnightsWithinHours(from, to);
  const [first, last] = [midnights[0], midnights.at(-1)];
  if (first === undefined || last === undefined) return ask('1h', from, to);
  const [hours, quarters] = await Promise.all([
    ask('1h', from, to),
    ask('15m', startOfHour(first), Math.min(Date.now() + 1, startOfHour(last) + HOUR)),
  ]);
  const byHour = new Map<number, Candle[]>(midnights.map((midnight) => [startOfHour(midnight), []]));
  for (const quarter of quarters) byHour.get(startOfHour(quarter.t))?.push(quarter);
  const parts = midnights.flatMap((midnight) => inTwo(midnight, byHour.get(startOfHour(midnight)) ?? []));
  const replaced = new Set(parts.map(({ t }) => t));
  return copyPartialFlag<Candles>(byTime([...hours.filter(({ t }) => !replaced.has(t)), ...parts]), hours, quarters);
}
