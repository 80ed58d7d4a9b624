/** Finds the indicator under the pointer: a pane, the nearest line, bubble or dot, or the volume under the candles. */
import type { Point } from '../model/types';
import { getVolumeToPlotHeightRatio } from './paint/paint-price-plot-studies';
import { findPaneAt } from './pane-layout';
import { getStudyKind } from './study-params';
import type { ChartStudyState, StudyValues } from './types';
import { getVisibleStudyValues } from './study-values';

/** The distance in pixels within which the pointer hits a line, a bubble or a dot. */
const MAX_DISTANCE = 7;

/**
 * Returns the prices at which the indicator is drawn on one candle. Forms without a case, such as
 * the heat map, return an empty list and so are never hit by distance.
 */
function getStudyPricesAt(value: StudyValues, index: number): (number | null | undefined)[] {
  switch (value.form) {
    case 'line':
      return [value.main[index]];
    case 'band':
      return [value.up[index], value.dn[index], value.mid[index]];
    case 'dots':
      return [value.at[index]?.long?.price, value.at[index]?.short?.price];
    case 'bubbles':
      return value.at[index]?.map(({ price }) => price) ?? [];
    default:
      return [];
  }
}

export function findStudyAt(studyState: ChartStudyState, { x, y }: Point): string | null {
  const { chart, key } = studyState;
  if (!chart.layout) return null;
  // Panes are checked before the bounds of the price plot, which would reject a pointer below it.
  const pane = findPaneAt(studyState, y);
  if (pane) return pane.id;
  const { padL, padT, plotW, plotH, Y } = chart.layout;
  const points = chart.points();
  const index = chart.indexAt(x);
  if (x < padL || x > padL + plotW || y < padT || y > padT + plotH || !points[index]) return null;

  let nearest: string | null = null;
  // The comparison is strict, so a line exactly 7 pixels away is missed, and on a tie the earlier
  // indicator wins.
  let distance = MAX_DISTANCE;
  for (const [id, value] of getVisibleStudyValues(studyState, points)) {
    // Values of this kind, such as an RSI of 50, aren't prices, so `Y` can't place them.
    if (getStudyKind(id) === 'pane') continue;
    for (const price of getStudyPricesAt(value, index)) {
      const difference = price == null ? Infinity : Math.abs(Y(price) - y);
      if (difference < distance) [nearest, distance] = [id, difference];
    }
  }
  const volumeHeightFraction = getVolumeToPlotHeightRatio(key);
  // The volume is only a fallback. With `padT` 10, `plotH` 400 and a ratio of 0.25, it is hit from
  // y = 310 downwards.
  return nearest ?? (volumeHeightFraction > 0 && y >= padT + plotH * (1 - volumeHeightFraction) ? 'volume' : null);
}
