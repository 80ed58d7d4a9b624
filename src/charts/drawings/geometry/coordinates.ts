/** Between the screen and the times and prices that drawings are kept in, for the chart's last frame. */
import type { Candle, Chart, ChartLayout, Point } from '../../model/types';
import { CandleTimeline } from './candle-timeline';
import type { Box } from './segments';

/** A moment and a price. */
export interface TimePricePoint {
  t: number;
  v: number;
}

export type ViewedChart = Pick<Chart, 'points' | 'data' | 'type' | 'vp'>;

/** How near a candle's price draws a point onto itself, in px. */
const MAGNET = 18;

export class DrawingCoordinates extends CandleTimeline {
  readonly plot: Box;
  private readonly shown: readonly Candle[];

  constructor(
    private readonly chart: ViewedChart,
    readonly layout: ChartLayout,
  ) {
    super(chart.points(), chart.data?.tfMs);
    this.shown = chart.points();
    const { padL, padT, plotW, plotH } = layout;
    this.plot = { left: padL, top: padT, right: padL + plotW, bottom: padT + plotH };
  }

  /** Fractional. By the viewport, which moves along at once when older candles arrive. */
  indexAt(x: number): number {
    return (this.chart.vp?.right ?? 0) + 0.5 - (this.plot.right - x) / this.layout.slot;
  }

  toData({ x, y }: Point): TimePricePoint {
    const { hi, lo, padT, plotH } = this.layout;
    return { t: Math.round(this.timeOf(this.indexAt(x))), v: hi - ((y - padT) / plotH) * (hi - lo) };
  }

  /** `centred`: in the middle of the candle that holds the moment. */
  toScreen({ t, v }: TimePricePoint, centred = false): Point {
    return { x: this.layout.X(this.idxOf(centred ? this.getOpenOfCandleAt(t) : t)), y: this.layout.Y(v) };
  }

  /** The price of the line through a and b. By candles, not by time: a line is straight on the screen, also over a weekend. */
  getPriceOnLine(a: TimePricePoint, b: TimePricePoint, t: number): number {
    const from = this.idxOf(a.t);
    const span = this.idxOf(b.t) - from;
    return Math.abs(span) < 1e-9 ? a.v : a.v + ((b.v - a.v) * (this.idxOf(t) - from)) / span;
  }

  /** The spot under a place, or the price of its candle that is near. */
  snapToCandle(place: Point): TimePricePoint {
    let spot = this.toData(place);
    const candle = this.shown[Math.round(this.idxOf(spot.t))];
    if (!candle) return spot;
    const whole = this.chart.type === 'candles' && Number.isFinite(candle.h);
    let nearest = MAGNET;
    for (const v of whole ? [candle.o, candle.h, candle.l, candle.c] : [candle.c]) {
      const away = Math.abs(this.layout.Y(v) - place.y);
      if (away < nearest) [nearest, spot] = [away, { t: candle.t, v }];
    }
    return spot;
  }
}
