/** Lists of points in the order of time. */
import { binarySearch } from '../../foundation/lists';
import { DAY } from '../../foundation/time/durations';
import type { Candle, ChartData, ChartPoint, ChartLineSeries, Value } from './types';

type Timed = { readonly t: number };

/** A chart's data by the way they are drawn. */
export type PlotData = { data: ChartData<ChartPoint> } & (
  | { shape: 'candles'; points: Candle[] }
  | { shape: 'line'; points: Candle[] }
  | { shape: 'bars'; points: Value[] }
  | { shape: 'lines'; points: Value[]; series: ChartLineSeries[] }
);

export function isKnownValue(value: number | null | undefined): value is number {
  return value != null && Number.isFinite(value);
}

/** What lies between two points on average; a day for a lone one. */
export function spacing(points: readonly Timed[]): number {
  const first = points[0];
  const last = points.at(-1);
  return first && last && points.length > 1 ? (last.t - first.t) / (points.length - 1) : DAY;
}

/** Also the index of the first point that isn't before the moment. */
export function countPointsBefore(points: readonly Timed[], moment: number): number {
  return binarySearch(0, points.length, (i) => (points[i]?.t ?? NaN) < moment);
}

/** The last point that isn't after the moment; −1 when all are. */
export function findIndexAtTime(points: readonly Timed[], moment: number): number {
  return binarySearch(0, points.length, (i) => (points[i]?.t ?? NaN) <= moment) - 1;
}

/** Fresh points with the older ones that were loaded before, as long as those reach them without a hole. */
export function mergeOlderPoints<P extends Timed>(fresh: readonly P[], had: readonly P[], bar: number): P[] {
  const [first, lastHad] = [fresh[0], had.at(-1)];
  const joined = first && lastHad && lastHad.t + bar >= first.t;
  return joined ? [...had.slice(0, countPointsBefore(had, first.t)), ...fresh] : [...fresh];
}

/** What the tag on the scale shows; lines have none. */
export function getLastValue(plotted: PlotData): number | null {
  if (plotted.shape === 'lines') return null;
  const value = plotted.shape === 'bars' ? plotted.points.at(-1)?.v : plotted.points.at(-1)?.c;
  return isKnownValue(value) ? value : null;
}
