/**
 * The portfolio's hours. Those of past days are most of a long history and change only with the diary or with the stored
 * hours, so they are remembered, and after a change of the diary valued anew from its first day on.
 */
import { engine } from '../../diary/engine';
import type { Day } from '../../diary/types';
import { binarySearch } from '../../foundation/lists';
import { HOUR } from '../../foundation/time/durations';
import { addDays, dayStartMs, isoDate } from '../../foundation/time/days';
import { QZ } from '../../foundation/qz';
import type { StoredRow } from '../bars/candle-rows';
import type { MarketKey } from '../types';
import { buildDailyCandles } from './daily-candles';
import { listPortfolioMarkets } from './held-markets';
import { hourlyPrices } from './update-hourly-prices';
import { startOfHour } from './split-midnight-hours';
import { align } from './timeframes';
import { PortfolioValuation, type PortfolioCandle } from './valuation';

export type RowsByMarket = Map<MarketKey, readonly StoredRow[]>;

export function valuation(now: number): PortfolioValuation {
  return new PortfolioValuation(engine, {
    now,
    live: QZ.app?.live ?? null,
    prices: QZ.app?.prices ?? {},
    lastOf: (key, day) => hourlyPrices.getLastPriceOfDay(key, day),
  });
}

/** Hours of days that are over, as far as they are valued, and the days made of them. */
interface Past {
  /** The stored hours and the span that they are made of. */
  signature: string;
  /** Of the diary. */
  revision: number;
  hours: PortfolioCandle[];
  /** The first hour that isn't valued yet. */
  next: number;
  days: PortfolioCandle[];
  /** The first hour that isn't in the days yet. */
  daysNext: number;
}

const REMEMBERED = 4;
/** Days times assets that are valued in one go: about ten milliseconds. */
const AT_ONCE = 2000;
/** The same for one piece among many: the person works with the page meanwhile. */
const IN_A_PIECE = 600;
let past: Past[] = [];

const before = (candles: readonly PortfolioCandle[], day: Day): number =>
  binarySearch(0, candles.length, (i) => (candles[i]?.d ?? '') < day);

/** A change of the diary leaves the days before it as they were. */
function followDiary(known: Past, from: number, now: number): void {
  const since = engine.changedSince(known.revision);
  known.revision = engine.rev();
  if (since > isoDate(new Date(now))) return;
  const first = since ? Math.max(from, dayStartMs(since)) : from;
  known.hours.length = before(known.hours, since);
  known.next = Math.min(known.next, first);
  known.days.length = before(known.days, since);
  known.daysNext = Math.min(known.daysNext, first);
}

/**
 * Past hours change only with the diary or with the stored hours. Years of them would hold the page for a second,
 * so each call values a piece more; null until the last one. Whoever asks only `once` begins no piece but the last.
 */
function pastHours(rows: RowsByMarket, from: number, to: number, now: number, once: boolean): Past | null {
  const signature = [hourlyPrices.revision, from, to].join('|');
  let known = past.find((one) => one.signature === signature);
  if (!known) {
    known = { signature, revision: engine.rev(), hours: [], next: from, days: [], daysNext: from };
    past = [known, ...past].slice(0, REMEMBERED);
  }
  followDiary(known, from, now);
  if (known.next < to) {
    const days = Math.ceil((once ? AT_ONCE : IN_A_PIECE) / (5 + (engine.get()?.assets.length ?? 0)));
    const end = Math.min(to, dayStartMs(addDays(isoDate(new Date(known.next)), days)));
    if (once && end < to) return null;
    for (const candle of valuation(now).build(rows, known.next, end, HOUR)) known.hours.push(candle);
    known.next = end;
  }
  return known.next < to ? null : known;
}

export function clearHourlyCandleCache(): void {
  past = [];
}

interface Hours {
  /** Null when there are none, or when they are among the latest. */
  past: Past | null;
  latest: PortfolioCandle[];
  /** The first hour of the latest. */
  since: number;
}

function valued(from: number, to: number, now: number, once: boolean): Hours | null {
  const rows: RowsByMarket = new Map(listPortfolioMarkets().map((key) => [key, hourlyPrices.rows(key)]));
  // An hour in which midnight lies begins anew with it.
  const start = Math.max(startOfHour(from), align(from, '1D'));
  const today = dayStartMs(isoDate(new Date(now)));
  const since = start >= today || to <= today ? start : today;
  const earlier = since > start ? pastHours(rows, start, today, now, once) : null;
  if (since > start && !earlier) return null;
  return { past: earlier, latest: valuation(now).build(rows, since, to, HOUR), since };
}

/** Null when they aren't all valued yet. */
export function buildHourlyCandles(from: number, to: number, now: number, once: boolean): PortfolioCandle[] | null {
  const found = valued(from, to, now, once);
  return found && (found.past?.hours.concat(found.latest) ?? found.latest);
}

/** The same by days. */
export function days(from: number, to: number, now: number, once: boolean): PortfolioCandle[] | null {
  const found = valued(from, to, now, once);
  if (!found) return null;
  const { past: earlier, latest, since } = found;
  if (!earlier) return buildDailyCandles(latest, from, to, now);
  if (earlier.daysNext < since) {
    const missing = earlier.hours.slice(
      binarySearch(0, earlier.hours.length, (i) => (earlier.hours[i]?.t ?? 0) < earlier.daysNext),
    );
    for (const day of buildDailyCandles(missing, earlier.daysNext, since, now)) earlier.days.push(day);
    earlier.daysNext = since;
  }
  return earlier.days.concat(buildDailyCandles(latest, since, to, now));
}
