/** Computes the range of values that the price plot shows. */
import type { PlotData } from './points';
import type { ValueRange, ReferenceLine } from './types';
import { isFiniteNumber } from '../../foundation/type-guards';

const RANGE_MARGIN = 0.07;
/**
 * The scale of a mirrored bar chart always reaches at least this value, so that an empty chart has whole numbers on its
 * scale.
 */
const MIN_MIRRORED_VALUE = 10;
/** The relative difference below which two values count as equal, because of rounding errors. */
const FLAT_TOLERANCE = 1e-9;

export function isFlatRange({ lo, hi }: ValueRange): boolean {
  return !(hi - lo > Math.max(Math.abs(lo), Math.abs(hi)) * FLAT_TOLERANCE);
}

function extendRange(range: ValueRange, value: number | null | undefined): void {
  if (!isFiniteNumber(value)) return;
  if (value < range.lo) range.lo = value;
  if (value > range.hi) range.hi = value;
}

function findValueExtremes(plotData: PlotData, i0: number, i1: number): ValueRange {
  const range = { lo: Infinity, hi: -Infinity };
  if (plotData.shape === 'bars' || (plotData.shape === 'lines' && plotData.data.zero)) extendRange(range, 0);
  if (plotData.shape === 'lines') {
    for (const { points } of plotData.series) for (let i = i0; i <= i1; i++) extendRange(range, points[i]?.v);
  }
  for (let i = i0; i <= i1; i++) {
    if (plotData.shape === 'candles') {
      extendRange(range, plotData.points[i]?.h);
      extendRange(range, plotData.points[i]?.l);
    } else if (plotData.shape === 'line') extendRange(range, plotData.points[i]?.c);
    else if (plotData.shape === 'bars') extendRange(range, plotData.points[i]?.v);
  }
  if (plotData.shape === 'bars' && plotData.data.mirrored) {
    const most = Math.max(
      MIN_MIRRORED_VALUE,
      range.hi,
      ...plotData.points.slice(i0, i1 + 1).map(({ under = 0 }) => under),
    );
    return { lo: -most, hi: most };
  }
  return range.lo <= range.hi ? range : { lo: 0, hi: 1 };
}

/**
 * Extends the range to include nearby reference lines. Lines with the option `focus` are included from farther away.
 * Very distant lines would compress the chart's values, so they stay out of view.
 */
function includeNearLines(range: ValueRange, lines: readonly (ReferenceLine | null)[]): void {
  const near = 0.6 * Math.max(range.hi - range.lo, Math.abs(range.hi) * 0.01);
  for (const line of lines) {
    if (!line || !isFiniteNumber(line.v)) continue;
    const { v, focus } = line;
    if ((v > range.lo - near && v < range.hi + near) || (focus && v > range.lo / 3 && v < range.hi * 3))
      extendRange(range, v);
  }
}

/**
 * Returns the range of values that the plot shows while the user hasn't scaled it. `volumeHeightFraction` is the part
 * of the plot's height that is kept free at the bottom for the volume.
 */
export function computeAutoScaleRange(
  plotData: PlotData,
  firstBarIndex: number,
  lastBarIndex: number,
  volumeHeightFraction: number,
): ValueRange {
  const range = findValueExtremes(plotData, firstBarIndex, lastBarIndex);
  includeNearLines(range, plotData.data.refLines ?? []);
  const extension = isFlatRange(range) ? Math.abs(range.hi) * 0.01 || 1 : 0;
  const [lo, hi] = [range.lo - extension, range.hi + extension];
  const below = RANGE_MARGIN + volumeHeightFraction / Math.max(0.2, 1 - volumeHeightFraction);
  return { lo: lo - (hi - lo) * below, hi: hi + (hi - lo) * RANGE_MARGIN };
}

export function clampRange(range: ValueRange, bounds: readonly [number, number] | undefined): ValueRange {
  if (!bounds) return range;
  const within = { lo: Math.max(range.lo, bounds[0]), hi: Math.min(range.hi, bounds[1]) };
  return isFlatRange(within) ? { lo: bounds[0], hi: bounds[1] } : within;
}
