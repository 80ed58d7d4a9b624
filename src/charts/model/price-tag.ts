/** The tag of the price on the scale is always readable: every other one steps aside for it. */
import { clamp } from '../../foundation/helpers';
import type { Candle, ChartLayout } from './types';

/** From the middle of one tag on the scale to that of the next. */
const TAG_PITCH = 20;

/** Where the price's tag has its middle: at the plot's edge while the price is out of view. */
export function getPriceTagY({ Y, padT, plotH }: Pick<ChartLayout, 'Y' | 'padT' | 'plotH'>, price: number): number {
  return clamp(Y(price), padT + 8, padT + plotH - 8);
}

/** Moves the middle of a tag that would touch the price's, to the side on which its own value lies. */
export function createTagShifter(points: readonly Candle[], layout: ChartLayout): (y: number) => number {
  const last = points.at(-1)?.c;
  if (last === undefined) return (y) => y;
  const price = getPriceTagY(layout, last);
  return (y) => (y < price ? Math.min(y, price - TAG_PITCH) : Math.max(y, price + TAG_PITCH));
}
