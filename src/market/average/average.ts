/**
 * One price from several exchanges. A price that strays from the others is left out; two that
 * disagree give none, since neither can be preferred. The server averages by this very code.
 */
import { isPositive } from '../../foundation/type-guards';
import { align } from '../bars/timeframes';
import type { Candle, Timeframe } from '../types';

const TOLERANCE = 0.2;

export interface VenuePrice {
  ex: string;
  p?: number | null;
  /** 24 hours ago. */
  open?: number | null;
}

export interface MeanQuote {
  p: number | null;
  /** Known only when every accepted venue has one. */
  open: number | null;
  /** A fraction, over the accepted venues that know their price of 24 hours ago. */
  ch24: number | null;
  venues: string[];
  excluded: string[];
  count: number;
}

export interface Listing {
  ex: string;
  /** In the exchange's own spelling. */
  sym: string;
  p: number | null;
  at: number | null;
  included: boolean;
}

/** The average of a pair as every caller receives it. */
export interface AverageQuote extends MeanQuote {
  symbol: string;
  currency: 'USDT';
  at: number;
  /** Exchanges that could not be asked or did not answer. */
  failures: string[];
  listings: Listing[];
}

/** An average that has a price. */
export type PricedAverage = AverageQuote & { p: number };

export function hasAveragePrice(quote: AverageQuote): quote is PricedAverage {
  return isValidPrice(quote.p);
}

export function isValidPrice(value: unknown): value is number {
  return isPositive(value);
}

function mean(values: readonly number[]): number {
  return values.reduce((sum, value) => sum + value, 0) / values.length;
}

function median(values: readonly number[]): number {
  const sorted = values.toSorted((a, b) => a - b);
  const middle = sorted.length >> 1;
  return mean(sorted.slice(sorted.length % 2 ? middle : middle - 1, middle + 1));
}

/** So near to each other that each is also near to their middle, wherever that lies: nearly always, and soon seen. */
function areNear<T>(items: readonly T[], priceOf: (item: T) => number): boolean {
  let [lowest, highest] = [Infinity, 0];
  for (const item of items) {
    const price = priceOf(item);
    lowest = Math.min(lowest, price);
    highest = Math.max(highest, price);
  }
  return lowest > 0 && highest / lowest < 1 + TOLERANCE / 2;
}

/** The items whose prices agree with each other. */
export function rejectOutliers<T>(items: readonly T[], priceOf: (item: T) => number): readonly T[] {
  if (items.length < 2 || areNear(items, priceOf)) return items;
  const centre = median(items.map(priceOf));
  const near = items.filter((item) => Math.abs(priceOf(item) / centre - 1) <= TOLERANCE);
  return items.length === 2 && near.length === 1 ? [] : near;
}

export function meanQuotes(rows: readonly VenuePrice[]): MeanQuote {
  const valid = rows.flatMap(({ ex, p, open }) => (isValidPrice(p) ? [{ ex, p, open }] : []));
  const accepted = rejectOutliers(valid, (row) => row.p);
  const withOpen = accepted.flatMap(({ p, open }) => (isValidPrice(open) ? [{ p, open }] : []));
  const open = withOpen.length > 0 ? mean(withOpen.map((row) => row.open)) : null;
  return {
    p: accepted.length > 0 ? mean(accepted.map((row) => row.p)) : null,
    open: withOpen.length === accepted.length ? open : null,
    ch24: open === null ? null : mean(withOpen.map((row) => row.p)) / open - 1,
    venues: accepted.map((row) => row.ex),
    excluded: valid.filter((row) => !accepted.includes(row)).map((row) => row.ex),
    count: accepted.length,
  };
}

/** A missing or impossible volume of one venue makes the sum unknown, never smaller. */
function sumVolumes(candles: readonly Candle[]): number | null {
  let sum = 0;
  for (const { v } of candles) {
    if (v === null || !(v >= 0 && v < Infinity)) return null;
    sum += v;
  }
  return sum;
}

type List = readonly Candle[];

/** Some exchanges begin their days and weeks at another hour: those candles can't be averaged with the others. */
function sameHours(tf: Timeframe, venues: readonly List[]): readonly List[] {
  const usual = venues.filter((candles) => candles.length > 0 && candles.every(({ t }) => align(t, tf) === t));
  return usual.length > 0 ? usual : venues;
}

/** The candles of the average from one list for each venue, ascending. */
export function calculateAverageCandles(tf: Timeframe, venues: readonly List[]): Candle[] {
  const moments = new Map<number, Candle[]>();
  for (const candles of sameHours(tf, venues)) {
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
