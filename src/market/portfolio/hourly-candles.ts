/**
 * Builds the hourly and daily candles of the portfolio's value. The candles of past days are cached, because they make
 * up most of a long history and change only with the diary or the stored prices. After a change of the diary, the
 * candles are valued again from the first changed day on.
 */
import { engine } from '../../diary/engine';
import type { Day } from '../../diary/types';
import { binarySearch } from '../../foundation/lists';
import { HOUR } from '../../foundation/time/durations';
import { addDays, getStartOfDay, formatIsoDay } from '../../foundation/time/days';
import { QZ } from '../../foundation/qz';
import type { StoredCandleRow } from '../bars/candle-rows';
import type { MarketKey } from '../types';
import { buildDailyCandles } from './daily-candles';
import { listMarketsEverHeld } from './held-markets';
import { hourlyPrices } from './update-hourly-prices';
import { getStartOfHour } from './split-midnight-hours';
import { getPortfolioCandleStart } from './timeframes';
import { PortfolioValuation, type PortfolioCandle } from './valuation';

export type RowsByMarket = Map<MarketKey, readonly StoredCandleRow[]>;

export function createOpenPortfolioValuation(now: number): PortfolioValuation {
  return new PortfolioValuation(engine, {
    now,
    live: QZ.app?.live ?? null,
    prices: QZ.app?.prices ?? {},
    lastOf: (key, day) => hourlyPrices.getLastPriceOfDay(key, day),
  });
}

/** The cached candles of past days. A long history is valued in pieces, so its later days may still be missing. */
interface PastCandles {
  /** Identifies the stored prices and the period that the candles were built from. */
  signature: string;
  /** The diary's revision from which the portfolio's values in these candles were calculated. */
  revision: number;
  hours: PortfolioCandle[];
  /** The first hour that hasn't been valued yet. */
  next: number;
  days: PortfolioCandle[];
  /** The first hour that the daily candles in `days` don't include yet. */
  daysNext: number;
}

const MAX_CACHED_PERIODS = 4;
/**
 * How much of the portfolio's history may be valued in a single call: the number of days multiplied by the number of
 * assets. This much takes about ten milliseconds.
 */
const MAX_VALUES_PER_CALL = 2000;
/**
 * Like `MAX_VALUES_PER_CALL`, but for each piece of a long history that is valued in several calls. The limit is lower,
 * so that the page stays responsive.
 */
const MAX_VALUES_PER_PIECE = 600;
let cachedPeriods: PastCandles[] = [];

const countCandlesBefore = (candles: readonly PortfolioCandle[], day: Day): number =>
  binarySearch(0, candles.length, (i) => (candles[i]?.d ?? '') < day);

/** Removes the cached candles that are outdated because the diary has changed: all from the first changed day on. */
function dropChangedDays(known: PastCandles, from: number, now: number): void {
  const since = engine.changedSince(known.revision);
  known.revision = engine.rev();
  if (since > formatIsoDay(new Date(now))) return;
  const first = since ? Math.max(from, getStartOfDay(since)) : from;
  known.hours.length = countCandlesBefore(known.hours, since);
  known.next = Math.min(known.next, first);
  known.days.length = countCandlesBefore(known.days, since);
  known.daysNext = Math.min(known.daysNext, first);
}

/**
 * Returns the candles of past days, or null while some of them aren't calculated yet. A long history would block the
 * page for a second, so each call calculates only one more piece. With `onlyIfQuick`, nothing is calculated unless this
 * call can finish the rest.
 */
function valuePastHours(
  rows: RowsByMarket,
  from: number,
  to: number,
  now: number,
  onlyIfQuick: boolean,
): PastCandles | null {
  const signature = [hourlyPrices.revision, from, to].join('|');
  let known = cachedPeriods.find((one) => one.signature === signature);
  if (!known) {
    known = { signature, revision: engine.rev(), hours: [], next: from, days: [], daysNext: from };
    cachedPeriods = [known, ...cachedPeriods].slice(0, MAX_CACHED_PERIODS);
  }
  dropChangedDays(known, from, now);
  if (known.next < to) {
    const days = Math.ceil(
      (onlyIfQuick ? MAX_VALUES_PER_CALL : MAX_VALUES_PER_PIECE) / (5 + (engine.get()?.assets.length ?? 0)),
    );
    const end = Math.min(to, getStartOfDay(addDays(formatIsoDay(new Date(known.next)), days)));
    if (onlyIfQuick && end < to) return null;
    for (const candle of createOpenPortfolioValuation(now).buildCandles(rows, known.next, end, HOUR))
      known.hours.push(candle);
    known.next = end;
  }
  return known.next < to ? null : known;
}

export function clearHourlyCandleCache(): void {
  cachedPeriods = [];
}

interface ValuedHours {
  /**
   * The candles before today, if the period also includes today. Otherwise null, because `latest` then contains the
   * whole period.
   */
  past: PastCandles | null;
  latest: PortfolioCandle[];
  /** The start of the period that the candles in `latest` cover, in milliseconds. */
  since: number;
}

function valueHours(from: number, to: number, now: number, onlyIfQuick: boolean): ValuedHours | null {
  const rows: RowsByMarket = new Map(listMarketsEverHeld().map((key) => [key, hourlyPrices.getRows(key)]));
  // When midnight lies within an hour, the day begins at midnight and not with the hour.
  const start = Math.max(getStartOfHour(from), getPortfolioCandleStart(from, '1D'));
  const today = getStartOfDay(formatIsoDay(new Date(now)));
  const since = start >= today || to <= today ? start : today;
  const earlier = since > start ? valuePastHours(rows, start, today, now, onlyIfQuick) : null;
  if (since > start && !earlier) return null;
  return { past: earlier, latest: createOpenPortfolioValuation(now).buildCandles(rows, since, to, HOUR), since };
}

/**
 * Returns hourly candles of the portfolio's value, or null while some past hours haven't been valued yet. Each call
 * values more of them, so the caller must try again. With `onlyIfQuick`, a call that would take too long values nothing
 * and also returns null.
 */
export function continueBuildingHourlyPortfolioCandles(
  from: number,
  to: number,
  now: number,
  onlyIfQuick: boolean,
): PortfolioCandle[] | null {
  const found = valueHours(from, to, now, onlyIfQuick);
  return found && (found.past?.hours.concat(found.latest) ?? found.latest);
}

/**
 * Returns daily candles of the portfolio's value, or null while some past hours haven't been valued yet. Each call
 * values more of them, so the caller must try again. With `onlyIfQuick`, a call that would take too long values nothing
 * and also returns null.
 */
export function continueBuildingDailyPortfolioCandles(
  from: number,
  to: number,
  now: number,
  onlyIfQuick: boolean,
): PortfolioCandle[] | null {
  const found = valueHours(from, to, now, onlyIfQuick);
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
