/** Assigns big trades and liquidations to the candles of a chart. */
import { binarySearch } from '../../foundation/lists';
import { MINUTE } from '../../foundation/time/durations';
import type { TradeOrLiquidation, EventSeries, TradeSide } from './events';

export interface ChartPoint {
  t: number;
  h?: number;
  l?: number;
}

type ChartPoints = readonly ChartPoint[];

function getCandleLength(points: ChartPoints, tfMs: number | null | undefined): number {
  if (tfMs && tfMs > 0) return tfMs;
  const last = points.at(-1);
  const before = points.at(-2);
  return last && before ? last.t - before.t : MINUTE;
}

/**
 * Returns the index of the candle that contains a moment. Returns -1 if there is none, for example while the market was
 * closed.
 */
function findCandleIndex(points: ChartPoints, length: number, t: number): number {
  const last = binarySearch(0, points.length, (i) => (points[i]?.t ?? Infinity) <= t) - 1;
  const point = points[last];
  return point && t < point.t + length ? last : -1;
}

/** Calls `each` for every valid event that lies within a candle. */
function forEachEventInCandle(
  series: EventSeries | null | undefined,
  points: ChartPoints,
  length: number,
  each: (index: number, event: TradeOrLiquidation) => void,
): void {
  for (const event of series?.events ?? []) {
    const index = findCandleIndex(points, length, event.t);
    if (index >= 0 && Number.isFinite(event.usd) && (event.side === 'buy' || event.side === 'sell')) each(index, event);
  }
}

export interface TradeBubble {
  price: number;
  usd: number;
  side: TradeSide;
  n: number;
  /**
   * The bubble's position within the period of its candle, where 0 is the start and 1 the end. Bubbles are kept a
   * little away from both.
   */
  f: number;
}

export interface TradeBubbles {
  at: (TradeBubble[] | null)[];
  count: number;
}

/**
 * The height of a price step, as a fraction of the price. Trades of a candle that have the same side and are within the
 * same step share one bubble.
 */
const PRICE_CELL = 0.0005;
const EDGE = 0.08;

/**
 * Combines the big trades of each candle into bubbles. Trades with the same side and nearly the same price share one
 * bubble.
 */
export function combineTradesToBubbles(
  series: EventSeries | null | undefined,
  candles: ChartPoints,
  candleMs?: number | null,
): TradeBubbles {
  const length = getCandleLength(candles, candleMs);
  const cells = new Map<string, TradeBubble>();
  const at: TradeBubbles['at'] = candles.map(() => null);
  let count = 0;
  forEachEventInCandle(series, candles, length, (index, { t, usd, price, side }) => {
    if (!(usd > 0) || !(price > 0)) return;
    const f = Math.min(1 - EDGE, Math.max(EDGE, (t - (candles[index]?.t ?? t)) / length));
    const cell = `${index} ${side} ${Math.round(Math.log(price) / PRICE_CELL)}`;
    const known = cells.get(cell);
    count += 1;
    if (known) {
      const total = known.usd + usd;
      known.price = (known.price * known.usd + price * usd) / total;
      known.f = (known.f * known.usd + f * usd) / total;
      known.usd = total;
      known.n += 1;
      return;
    }
    const bubble: TradeBubble = { price, usd, side, n: 1, f };
    cells.set(cell, bubble);
    (at[index] ??= []).push(bubble);
  });
  return { at, count };
}

export type EventTotalsByCandle = Record<TradeSide | 'total', (number | null)[]>;

/**
 * Sums the big trades or liquidations of each candle in dollars. A candle without any has 0 if the series is complete
 * for the candle's period, otherwise null.
 */
export function sumEventsByCandle(
  series: EventSeries | null | undefined,
  candles: ChartPoints,
  candleMs?: number | null,
): EventTotalsByCandle {
  const length = getCandleLength(candles, candleMs);
  const known =
    series?.complete && series.from != null && series.to != null ? { from: series.from, to: series.to } : null;
  const total = candles.map(({ t }, index): number | null => {
    const end = Math.min(t + length, candles[index + 1]?.t ?? Infinity);
    return known && t >= known.from && end <= known.to ? 0 : null;
  });
  const totals: EventTotalsByCandle = { buy: [...total], sell: [...total], total };
  forEachEventInCandle(series, candles, length, (index, { usd, side }) => {
    totals[side][index] = (totals[side][index] ?? 0) + usd;
    total[index] = (total[index] ?? 0) + usd;
  });
  return totals;
}

export interface LiquidationDot {
  usd: number;
  price: number;
  n: number;
  /**
   * The price that the exchange reported, or the average price if the dot combines several liquidations. Set only if it
   * is outside the candle's range; `price` is then the candle's high or low.
   */
  reported?: number;
}

export interface LiquidationDots {
  long?: LiquidationDot;
  short?: LiquidationDot;
}

/**
 * Moves a liquidation's price into the candle's range. Some exchanges report the bankruptcy price, at which nothing was
 * traded.
 */
function movePriceIntoCandle(dot: LiquidationDot, { h, l }: ChartPoint): void {
  if (!h || !l || h <= 0 || l <= 0 || (dot.price >= l && dot.price <= h)) return;
  dot.reported = dot.price;
  dot.price = dot.price > h ? h : l;
}

/** Combines liquidations into one dot for longs and one for shorts per candle. */
export function combineLiquidationsToDots(
  series: EventSeries | null | undefined,
  candles: ChartPoints,
  candleMs?: number | null,
): (LiquidationDots | null)[] {
  const at: (LiquidationDots | null)[] = candles.map(() => null);
  forEachEventInCandle(series, candles, getCandleLength(candles, candleMs), (index, { usd, price, side, n = 1 }) => {
    if (!(usd > 0) || !(price > 0)) return;
    const here = (at[index] ??= {});
    const dot = (here[side === 'sell' ? 'long' : 'short'] ??= { usd: 0, price: 0, n: 0 });
    dot.price = (dot.price * dot.usd + price * usd) / (dot.usd + usd);
    dot.usd += usd;
    dot.n += n;
  });
  for (const [index, here] of at.entries()) {
    const point = candles[index];
    for (const dot of [here?.long, here?.short]) if (dot && point) movePriceIntoCandle(dot, point);
  }
  return at;
}
