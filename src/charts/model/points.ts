/** Functions for lists of chart points that are sorted by time. */
import { binarySearch } from '../../foundation/lists';
import { DAY } from '../../foundation/time/durations';
import { isFiniteNumber } from '../../foundation/type-guards';
import type { Candle, ChartData, ChartPoint, ChartLineSeries, ValuePoint } from './types';

type TimedPoint = { readonly t: number };

/** The data of a chart, and the shape in which its points are painted, such as candles or a line. */
export type PlotData = { data: ChartData<ChartPoint> } & (
  | { shape: 'candles'; points: Candle[] }
  | { shape: 'line'; points: Candle[] }
  | { shape: 'bars'; points: ValuePoint[] }
  | { shape: 'lines'; points: ValuePoint[]; series: ChartLineSeries[] }
);

/** Returns the average time from one point to the next, or the length of a day if there are fewer than two points. */
export function getAverageIntervalMs(points: readonly TimedPoint[]): number {
  const first = points[0];
  const last = points.at(-1);
  return first && last && points.length > 1 ? (last.t - first.t) / (points.length - 1) : DAY;
}

/** Returns the number of points before a moment, which is also the index of the first point at or after it. */
export function countPointsBefore(points: readonly TimedPoint[], moment: number): number {
  return binarySearch(0, points.length, (i) => (points[i]?.t ?? NaN) < moment);
}

/** Returns the index of the last point at or before a moment, or −1 if there is none. */
export function findLastPointIndexUpTo(points: readonly TimedPoint[], moment: number): number {
  return binarySearch(0, points.length, (i) => (points[i]?.t ?? NaN) <= moment) - 1;
}

/**
 * Returns the new points, preceded by older ones that are already loaded. If there is a gap between the two lists, the
 * older points are left out.
 */
export function prependOlderPointsUnlessGap<P extends TimedPoint>(
  fresh: readonly P[],
  loaded: readonly P[],
  barLengthMs: number,
): P[] {
  const [first, lastLoaded] = [fresh[0], loaded.at(-1)];
  const overlap = first && lastLoaded && lastLoaded.t + barLengthMs >= first.t;
  return overlap ? [...loaded.slice(0, countPointsBefore(loaded, first.t)), ...fresh] : [...fresh];
}

/**
 * Returns the newest value, or null if it is missing. A chart of the kind "lines" has several newest values, so null is
 * returned for it, too.
 */
export function getLastPointValue(plotData: PlotData): number | null {
  if (plotData.shape === 'lines') return null;
  const value = plotData.shape === 'bars' ? plotData.points.at(-1)?.v : plotData.points.at(-1)?.c;
  return isFiniteNumber(value) ? value : null;
}
