/**
 * Computes which bars of a chart are in view. In these functions, `width` is the width of the chart's element in
 * pixels.
 */
import { clamp } from '../../foundation/helpers';
import { countPointsBefore, findLastPointIndexUpTo } from './points';
import type { ChartLayout, Viewport } from './types';

const MIN_BARS = 6;
/** The usual width per bar in pixels when a chart opens with its newest bars. */
const DEFAULT_SLOT_WIDTH = 7;
/** The smallest width per candle in pixels when a chart opens with a range of times. */
const MIN_CANDLE_SLOT_WIDTH = 3;

export function getDefaultBarCount(pointCount: number, width: number): number {
  return Math.max(8, Math.min(pointCount + 3, Math.max(30, Math.round(width / DEFAULT_SLOT_WIDTH))));
}

/** Returns the value for a viewport's `right` with which the newest bar is in view, followed by two empty slots. */
export function getRightEdgeForNewestBar(pointCount: number): number {
  return pointCount + 1;
}

export function isNewestBarInView({ right }: Viewport, pointCount: number): boolean {
  return right >= pointCount - 1.5;
}

export function clampBarCount(bars: number, pointCount: number): number {
  return clamp(bars, MIN_BARS, Math.max(12, 1.6 * pointCount + 10));
}

/**
 * Limits how far the user can zoom and scroll. After the newest bar, at most half of the plot can be empty. At the
 * other end, the user can scroll until only the four oldest bars are visible.
 */
export function clampViewport(viewport: Viewport, pointCount: number): void {
  viewport.bars = clampBarCount(viewport.bars, pointCount);
  viewport.right = clamp(viewport.right, Math.min(pointCount - 1, 3), pointCount - 1 + viewport.bars / 2);
}

/**
 * Returns the indexes of the first and the last bar to paint. A few bars beside those in view are included, so that
 * lines reach the edges of the plot.
 */
export function getPaintedBarRange({ right, bars }: Viewport, pointCount: number): [i0: number, i1: number] {
  return [Math.max(0, Math.floor(right - bars) - 1), Math.min(pointCount - 1, Math.ceil(right) + 1)];
}

/** Returns how many candles can be shown before they get too thin to read. */
export function getMaxCandleCount(width: number): number {
  return Math.max(40, Math.round(width / MIN_CANDLE_SLOT_WIDTH));
}

export function getViewportForTimeRange(
  points: readonly { t: number }[],
  { from: fromTime, to: toTime }: { from: number; to?: number | null },
  maxBars: number,
): Viewport {
  const last = points.length - 1;
  const i0 = Math.min(last, countPointsBefore(points, fromTime));
  const i1 = toTime == null ? last : Math.max(0, findLastPointIndexUpTo(points, toTime));
  const count = Math.min(maxBars, Math.max(8, i1 - i0 + 1));
  const margin = Math.max(1, Math.round(count * 0.04));
  return { right: i1 + margin, bars: count + margin + 0.5 };
}

type PlotWidth = Pick<ChartLayout, 'padL' | 'plotW'>;

function countSlotsToRightEdge(x: number, bars: number, { padL, plotW }: PlotWidth): number {
  return ((padL + plotW - x) * bars) / plotW;
}

/** Returns the fractional index of the bar at a horizontal position. */
export function getBarIndexAt(x: number, { right, bars }: Viewport, plot: PlotWidth): number {
  return right - countSlotsToRightEdge(x, bars, plot) + 0.5;
}

/** Returns the viewport that shows `barCount` bars and has the given bar at the horizontal position `x`. */
export function getViewportWithBarAtX(barIndex: number, x: number, barCount: number, plot: PlotWidth): Viewport {
  return { right: barIndex + countSlotsToRightEdge(x, barCount, plot) - 0.5, bars: barCount };
}
