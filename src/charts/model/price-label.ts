/** Positions the label of the current price on the price scale, and moves other labels away from it. */
import { clamp } from '../../foundation/helpers';
import type { Candle, ChartLayout } from './types';

/** The smallest distance in pixels between the centre of the current price's label and that of another label. */
const MIN_LABEL_DISTANCE = 20;

/**
 * Returns the vertical centre of the current price's label, which stays at the plot's edge if the price is out of view.
 */
export function getPriceLabelCenterY(
  { Y: getY, padT: plotTop, plotH: plotHeight }: Pick<ChartLayout, 'Y' | 'padT' | 'plotH'>,
  price: number,
): number {
  return clamp(getY(price), plotTop + 8, plotTop + plotHeight - 8);
}

/**
 * Returns a function that moves the vertical centre of another label up or down, so that it doesn't cover the current
 * price's label.
 */
export function createShiftAwayFromPriceLabel(points: readonly Candle[], layout: ChartLayout): (y: number) => number {
  const last = points.at(-1)?.c;
  if (last === undefined) return (y) => y;
  const priceLabelY = getPriceLabelCenterY(layout, last);
  return (y) =>
    y < priceLabelY ? Math.min(y, priceLabelY - MIN_LABEL_DISTANCE) : Math.max(y, priceLabelY + MIN_LABEL_DISTANCE);
}
