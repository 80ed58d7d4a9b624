/**
 * Paints liquidations as dots and large trades as bubbles. The area of a circle grows with its amount in dollars,
 * relative to the largest visible one.
 */
import { clamp } from '../../../foundation/helpers';
import { addAlpha } from '../../../foundation/pictures/colors';
import { formatCompactNumber } from '../../model/short-numbers';
import { getChartColors } from '../../paint/theme-colours';
import { paintCircle } from '../../paint/canvas-shapes';
import { getChartFont } from '../../paint/chart-font';
import type { StudyParams } from '../study-params';
import type { StudyFrame, StudyValuesOf } from '../types';

interface EventCircle {
  /**
   * The horizontal position as an index of candles. For a trade it has a fraction, which shows when within the candle
   * the trade happened.
   */
  index: number;
  price: number;
  /**
   * Sets the radius and is also the number in the label.
   */
  usd: number;
  color: string;
}

interface CircleStyle {
  /**
   * The radius that an amount close to 0 approaches, so that small events remain visible.
   */
  minRadius: number;
  maxRadius: number;
  /**
   * Applies to the inside only; the outline is nearly opaque in both styles.
   */
  fillOpacity: number;
  outlineWidth: number;
  hasLabels: boolean;
}

/**
 * Smaller circles get no label. At this radius the font size is 7.
 */
const MIN_LABELLED_RADIUS = 13;

/**
 * Finds the largest amount first, because each radius depends on it. The same event can therefore
 * change its size when the view moves.
 */
function paintCircles({ ctx, layout }: StudyFrame, circles: readonly EventCircle[], style: CircleStyle): void {
  const largest = circles.reduce((most, { usd }) => Math.max(most, usd), 0);
  // Stops if there are no circles or all amounts are 0, as the division below would otherwise give
  // NaN.
  if (!(largest > 0)) return;
  // The square root makes the area follow the amount. With radii from 3 to 30, a quarter of the
  // largest amount gets 3 + 27 * 0.5 = 16.5.
  const radiusOf = (usd: number): number =>
    style.minRadius + (style.maxRadius - style.minRadius) * Math.sqrt(usd / largest);
  for (const { index, price, usd, color } of circles) {
    const outline = { color: addAlpha(color, 0.95), width: style.outlineWidth };
    paintCircle(ctx, layout.X(index), layout.Y(price), radiusOf(usd), addAlpha(color, style.fillOpacity), outline);
  }
  if (!style.hasLabels) return;
  // The labels are painted after all circles, so that no circle covers them.
  ctx.textAlign = 'center';
  ctx.textBaseline = 'middle';
  ctx.fillStyle = getChartColors().text;
  for (const { index, price, usd } of circles) {
    const radius = radiusOf(usd);
    if (radius < MIN_LABELLED_RADIUS) continue;
    ctx.font = getChartFont(700, Math.min(11, Math.round(radius * 0.55)));
    // The last argument limits the width of the text to slightly less than the diameter, so a long
    // number is squeezed instead of running over the edge.
    ctx.fillText(formatCompactNumber(usd), layout.X(index), layout.Y(price) + 0.5, radius * 1.9);
  }
}

function createVisibleCircles<Cell>(
  { i0, i1 }: StudyFrame,
  cells: readonly (Cell | null)[],
  circlesOf: (cell: Cell, index: number) => EventCircle[],
): EventCircle[] {
  // `i1` is the last visible candle, but `slice` excludes its end, hence the 1. `offset` counts
  // from the start of the slice, so `i0` is added to get the candle's index back.
  return cells.slice(i0, i1 + 1).flatMap((cell, offset) => (cell ? circlesOf(cell, i0 + offset) : []));
}

export function paintLiquidationDots(
  frame: StudyFrame,
  { at }: StudyValuesOf<'dots'>,
  { upColor, downColor }: StudyParams,
): void {
  // A candle can have two dots, one for each side. A liquidated long position is a forced sale and
  // gets the colour for falling prices.
  const circles = createVisibleCircles(frame, at, ({ long, short }, index) => [
    ...(long ? [{ ...long, index, color: downColor }] : []),
    ...(short ? [{ ...short, index, color: upColor }] : []),
  ]);
  // Dots grow with the zoom within limits: a slot of 10 pixels allows a radius of 12, and one of
  // 20 pixels stops at 16.
  const maxRadius = clamp(frame.layout.slot * 0.9 + 3, 5, 16);
  paintCircles(frame, circles, {
    minRadius: 2.5,
    maxRadius,
    fillOpacity: 0.5,
    outlineWidth: 1,
    hasLabels: false,
  });
}

export function paintTradeBubbles(
  frame: StudyFrame,
  { at }: StudyValuesOf<'bubbles'>,
  { upColor, downColor, labels }: StudyParams,
): void {
  const circles = createVisibleCircles(frame, at, (bubbles, index) =>
    bubbles.map(({ f, price, usd, side }) => ({
      index: index - 0.5 + f,
      price,
      usd,
      color: side === 'buy' ? upColor : downColor,
    })),
  );
  // Labels need a radius of 13, so they can only appear once a slot is at least 3.125 pixels wide.
  const maxRadius = clamp(frame.layout.slot * 1.6 + 8, 10, 30);
  paintCircles(frame, circles, {
    minRadius: 3,
    maxRadius,
    fillOpacity: 0.28,
    outlineWidth: 1.2,
    hasLabels: labels,
  });
}
