/**
 * Paints what follows the pointer: the crosshair, a measurement, and, while the user picks a bar, a shade over all
 * later bars.
 */
import { clamp } from '../../foundation/helpers';
import { addAlpha } from '../../foundation/pictures/colors';
import { isFiniteNumber } from '../../foundation/type-guards';
import type { Measurement } from '../model/measurement';
import { formatCrosshairTime } from '../model/time-labels';
import type { CrosshairPosition, StudyAndDrawingHooks } from '../model/types';
import type { PaintFrame } from './paint-frame';
import { getPaintedLineSeries } from './paint-series';
import {
  drawHorizontalLine,
  paintInsidePlot,
  paintCircle,
  traceRoundRect,
  paintPriceScaleLabel,
  drawVerticalLine,
  paintText,
} from './canvas-shapes';
import { getChartFont } from './chart-font';

const PICK_LINE = '#3D8BFF';

export function paintMeasuredRange({ ctx, layout, th: colours }: PaintFrame, { a, b, va, vb, dv }: Measurement): void {
  const { X, Y, padT, plotH } = layout;
  const color = dv >= 0 ? colours.pos : colours.neg;
  const paintEnd = (index: number, value: number): void => {
    drawVerticalLine(ctx, layout, X(index), plotH, { color: addAlpha(color, 0.85), width: 1.2 });
    paintCircle(ctx, X(index), Y(value), 4.5, color, { color: colours.bg, width: 1.5 });
  };
  paintInsidePlot(ctx, layout, padT, plotH, () => {
    ctx.fillStyle = addAlpha(color, 0.13);
    ctx.fillRect(X(a), padT, X(b) - X(a), plotH);
    paintEnd(a, va);
    paintEnd(b, vb);
  });
}

/** Shades all bars after the given one, which is under the pointer while the user picks a bar. */
export function shadeBarsAfter({ ctx, layout, th: colours }: PaintFrame, barIndex: number): void {
  const x = layout.X(clamp(barIndex, 0, layout.n - 1)) + layout.slot / 2;
  const height = layout.plotH + layout.paneH;
  ctx.fillStyle = addAlpha(colours.bg, 0.6);
  ctx.fillRect(x, layout.padT, Math.max(0, layout.padL + layout.plotW - x), height);
  drawVerticalLine(ctx, layout, x, height, { color: PICK_LINE, width: 1.5 });
}

/**
 * Returns the vertical position of the crosshair's horizontal line and the text of its label. Over an indicator pane,
 * the label shows a value of that pane. Null if the pane has no value there.
 */
function getCrosshairLevel(
  { layout, formatValue }: PaintFrame,
  y: number,
  kit: StudyAndDrawingHooks | null,
): { y: number; text: string } | null {
  const { padT, plotH, paneH, lo, hi } = layout;
  if (paneH > 0 && y > padT + plotH) {
    const pane = kit?.paneCross?.(y);
    return pane ? { y, text: pane.text } : null;
  }
  const held = clamp(y, padT, padT + plotH);
  return { y: held, text: formatValue(hi - ((held - padT) / plotH) * (hi - lo)) };
}

function paintTimeLabel(
  { ctx, layout: { padL, plotW, padB, h }, th: colours }: PaintFrame,
  text: string,
  middle: number,
): void {
  ctx.font = getChartFont(600);
  const width = ctx.measureText(text).width + 12;
  const [x, y, height] = [clamp(middle - width / 2, padL, padL + plotW - width), h - padB + 3, padB - 5];
  traceRoundRect(ctx, x, y, width, height, 4);
  ctx.fillStyle = colours.crossBg;
  ctx.fill();
  paintText(ctx, text, x + 6, y + height / 2, colours.crossText);
}

export function paintCrosshair(
  frame: PaintFrame,
  { i: barIndex, y }: CrosshairPosition,
  kit: StudyAndDrawingHooks | null,
): void {
  const { ctx, layout, plotData, th: colours } = frame;
  const pen = { color: colours.cross, dash: [4, 4] };
  const x = layout.X(barIndex);
  const level = y === null ? null : getCrosshairLevel(frame, y, kit);
  if (level) {
    drawHorizontalLine(ctx, layout, level.y, pen);
    paintPriceScaleLabel(ctx, layout, level.text, level.y, colours.crossBg, colours.crossText);
  }
  paintTimeLabel(
    frame,
    formatCrosshairTime(plotData.points[barIndex]?.t ?? 0, plotData.data.intraday, plotData.data.seconds),
    x,
  );
  paintInsidePlot(ctx, layout, layout.padT, layout.plotH + layout.paneH, () => {
    drawVerticalLine(ctx, layout, x, layout.plotH + layout.paneH, pen);
    for (const line of getPaintedLineSeries(frame)) {
      const value = line.valueAt(barIndex);
      if (isFiniteNumber(value)) paintCircle(ctx, x, layout.Y(value), 4, line.color, { color: colours.bg, width: 1.5 });
    }
  });
}
