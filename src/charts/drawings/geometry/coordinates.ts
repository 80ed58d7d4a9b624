/**
 * Converts between positions on the screen and the times and prices with which drawings are stored. An instance is
 * valid only for the frame whose layout it gets.
 */
import type { Candle, Chart, ChartLayout, Point } from '../../model/types';
import { CandleIndexConverter } from './candle-index-converter';
import type { Box } from './segments';

/** A point on a chart by its time in milliseconds and its price. */
export interface TimePricePoint {
  t: number;
  v: number;
}

export type ChartWithViewport = Pick<Chart, 'points' | 'data' | 'type' | 'vp'>;

/**
 * How near a point must be to a price of the candle under the pointer, in pixels, for the magnet option to move the
 * point onto that price.
 */
const SNAP_DISTANCE = 18;

export class DrawingCoordinates extends CandleIndexConverter {
  readonly plot: Box;
  private readonly chartCandles: readonly Candle[];

  constructor(
    private readonly chart: ChartWithViewport,
    readonly layout: ChartLayout,
  ) {
    super(chart.points(), chart.data?.tfMs);
    this.chartCandles = chart.points();
    const { padL, padT, plotW, plotH } = layout;
    this.plot = { left: padL, top: padT, right: padL + plotW, bottom: padT + plotH };
  }

  /**
   * Returns the index of the candle at a horizontal position, with a fraction. The index is calculated from the chart's
   * viewport and not from the last painted frame, because that frame is outdated after older candles have loaded.
   */
  indexAt(x: number): number {
    return (this.chart.vp?.right ?? 0) + 0.5 - (this.plot.right - x) / this.layout.slot;
  }

  toData({ x, y }: Point): TimePricePoint {
    const { hi, lo, padT, plotH } = this.layout;
    return { t: Math.round(this.timeOf(this.indexAt(x))), v: hi - ((y - padT) / plotH) * (hi - lo) };
  }

  /**
   * Returns the position of a time and price. With `centred`, the position is in the middle of the candle that contains
   * the time.
   */
  toScreen({ t, v }: TimePricePoint, centred = false): Point {
    return { x: this.layout.X(this.idxOf(centred ? this.getOpenTimeOfCandleAt(t) : t)), y: this.layout.Y(v) };
  }

  /**
   * Returns the price at a time on the line through a and b. It is interpolated by candles and not by time, so that a
   * line stays straight on the screen across a weekend.
   */
  getPriceOnLine(a: TimePricePoint, b: TimePricePoint, t: number): number {
    const from = this.idxOf(a.t);
    const span = this.idxOf(b.t) - from;
    return Math.abs(span) < 1e-9 ? a.v : a.v + ((b.v - a.v) * (this.idxOf(t) - from)) / span;
  }

  /**
   * Returns the time and price at a position. If a price of the candle there is less than `SNAP_DISTANCE` pixels away,
   * returns that price and the candle's time. On a candlestick chart this can be the open, high, low or close, on other
   * charts only the close.
   */
  snapToCandle(position: Point): TimePricePoint {
    let snapped = this.toData(position);
    const candle = this.chartCandles[Math.round(this.idxOf(snapped.t))];
    if (!candle) return snapped;
    const hasAllPrices = this.chart.type === 'candles' && Number.isFinite(candle.h);
    let nearest = SNAP_DISTANCE;
    for (const v of hasAllPrices ? [candle.o, candle.h, candle.l, candle.c] : [candle.c]) {
      const distance = Math.abs(this.layout.Y(v) - position.y);
      if (distance < nearest) [nearest, snapped] = [distance, { t: candle.t, v }];
    }
    return snapped;
  }
}
