/**
 * Averages the prices of a pair at several exchanges. A price that differs from the median by more than 20% is left out
 * as an outlier. If there are only two prices and they disagree, there is no average, because neither can be preferred.
 * The server uses this code too.
 */
import { isPositive } from '../../foundation/type-guards';
import { getCandleStart } from '../bars/timeframes';
import type { Candle, Timeframe } from '../types';

const TOLERANCE = 0.2;

export interface VenuePrice {
  ex: string;
  p?: number | null;
  /** The price of 24 hours ago. */
  open?: number | null;
}

export interface MeanQuote {
  p: number | null;
  /** The price of 24 hours ago. Null unless every included exchange has one. */
  open: number | null;
  /**
   * The price change over 24 hours as a fraction, calculated from the exchanges whose price of 24 hours ago is known.
   * Null if there are none.
   */
  ch24: number | null;
  venues: string[];
  excluded: string[];
  count: number;
}

export interface Listing {
  ex: string;
  /** The pair's symbol as the exchange writes it. */
  sym: string;
  p: number | null;
  at: number | null;
  included: boolean;
}

/** The average price of a pair in USDT, and the price at each exchange that trades the pair. */
export interface AverageQuote extends MeanQuote {
  symbol: string;
  currency: 'USDT';
  at: number;
  /** Exchanges that could not be requested or didn't respond. */
  failures: string[];
  listings: Listing[];
}

export type PricedAverage = AverageQuote & { p: number };

export function hasAveragePrice(quote: AverageQuote): quote is PricedAverage {
  return isValidPrice(quote.p);
}

export function isValidPrice(value: unknown): value is number {
  return isPositive(value);
}

function calculateMean(values: readonly number[]): number {
  return values.reduce((sum, value) => sum + value, 0) / values.length;
}

function calculateMedian(values: readonly number[]): number {
  const sorted = values.toSorted((a, b) => a - b);
  const middle = sorted.length >> 1;
  return calculateMean(sorted.slice(sorted.length % 2 ? middle : middle - 1, middle + 1));
}

/**
 * Whether all prices are so close to each other that none can be an outlier. This quick check is nearly always true,
 * and then no median has to be calculated.
 */
function arePricesClose<T>(items: readonly T[], priceOf: (item: T) => number): boolean {
  let [lowest, highest] = [Infinity, 0];
  for (const item of items) {
    const price = priceOf(item);
    lowest = Math.min(lowest, price);
    highest = Math.max(highest, price);
  }
  return lowest > 0 && highest / lowest < 1 + TOLERANCE / 2;
}

/**
 * Returns the items whose prices are close to the median price. The result is empty if there are none, for example when
 * there are only two prices and they disagree.
 */
export function rejectOutliers<T>(items: readonly T[], getPrice: (item: T) => number): readonly T[] {
  if (items.length < 2 || arePricesClose(items, getPrice)) return items;
  const centre = calculateMedian(items.map(getPrice));
  const near = items.filter((item) => Math.abs(getPrice(item) / centre - 1) <= TOLERANCE);
  return items.length === 2 && near.length === 1 ? [] : near;
}

/** Averages the current prices of a pair at several exchanges, without outliers. */
export function averageQuotes(prices: readonly VenuePrice[]): MeanQuote {
  const valid = prices.flatMap(({ ex, p, open }) => (isValidPrice(p) ? [{ ex, p, open }] : []));
  const accepted = rejectOutliers(valid, (row) => row.p);
  const withOpen = accepted.flatMap(({ p, open }) => (isValidPrice(open) ? [{ p, open }] : []));
  const open = withOpen.length > 0 ? calculateMean(withOpen.map((row) => row.open)) : null;
  return {
    p: accepted.length > 0 ? calculateMean(accepted.map((row) => row.p)) : null,
    open: withOpen.length === accepted.length ? open : null,
    ch24: open === null ? null : calculateMean(withOpen.map((row) => row.p)) / open - 1,
    venues: accepted.map((row) => row.ex),
    excluded: valid.filter((row) => !accepted.includes(row)).map((row) => row.ex),
    count: accepted.length,
  };
}

/**
 * Returns the summed volume, or null when an exchange's volume is missing or invalid. A partial sum would be too small.
 */
function sumVolumes(candles: readonly Candle[]): number | null {
  let sum = 0;
  for (const { v } of candles) {
    if (v === null || !(v >= 0 && v < Infinity)) return null;
    sum += v;
  }
  return sum;
}

type CandleList = readonly Candle[];

/**
 * Leaves out exchanges whose candles don't begin at the usual time (for days, midnight UTC), because they can't be
 * averaged with the others. If no exchange uses the usual time, all are kept.
 */
function selectUsualHours(tf: Timeframe, venues: readonly CandleList[]): readonly CandleList[] {
  const usual = venues.filter((candles) => candles.length > 0 && candles.every(({ t }) => getCandleStart(t, tf) === t));
  return usual.length > 0 ? usual : venues;
}

/**
 * Returns the averaged candles in ascending order. `candlesByExchange` has one list for each exchange. Outliers are
 * left out of each candle.
 */
export function calculateAverageCandles(tf: Timeframe, candlesByExchange: readonly CandleList[]): Candle[] {
  const moments = new Map<number, Candle[]>();
  for (const candles of selectUsualHours(tf, candlesByExchange)) {
    for (const candle of candles) {
      if (!isValidPrice(candle.o) || !isValidPrice(candle.h) || !isValidPrice(candle.l) || !isValidPrice(candle.c))
        continue;
      const group = moments.get(candle.t);
      if (group) group.push(candle);
      else moments.set(candle.t, [candle]);
    }
  }
  const result: Candle[] = [];
  for (const t of [...moments.keys()].toSorted((a, b) => a - b)) {
    const accepted = rejectOutliers(moments.get(t) ?? [], (candle) => candle.c);
    if (accepted.length === 0) continue;
    let [o, h, l, c] = [0, 0, 0, 0];
    for (const candle of accepted) {
      o += candle.o;
      h += candle.h;
      l += candle.l;
      c += candle.c;
    }
    const sources = accepted.length;
    result.push({
      t,
      o: o / sources,
      h: h / sources,
      l: l / sources,
      c: c / sources,
      v: sumVolumes(accepted),
      sources,
    });
  }
  return result;
}
