/**
 * Paints what is added to a drawing: its label, the bell of its alert, and the frame or handles that mark it while it
 * is selected or under the mouse.
 */
import { clamp } from '../../../foundation/helpers';
import { addAlpha, getContrastTextColor } from '../../../foundation/pictures/colors';
import type { Point } from '../../model/types';
import { alignToPixel, paintCircle } from '../../paint/canvas-shapes';
import { paintEmojiIcon } from '../../paint/emoji-icons';
import { getChartFont } from '../../paint/chart-font';
import { interpolatePoint, type Box, getDistance, type Segment } from '../geometry/segments';
import type { DrawingStyle } from '../tools/drawing-style';

/** Paints a drawing's label above the middle of the visible part of its line. The text is never upside down. */
export function paintDrawingLabel(
  ctx: CanvasRenderingContext2D,
  text: string,
  [from, to]: Segment,
  style: DrawingStyle,
): void {
  const angle = Math.atan2(to.y - from.y, to.x - from.x);
  const { x, y } = interpolatePoint(from, to);
  ctx.save();
  ctx.translate(x, y);
  ctx.rotate(Math.abs(angle) > Math.PI / 2 ? angle + Math.PI : angle);
  ctx.font = getChartFont(600, style.textSize);
  ctx.textAlign = 'center';
  ctx.textBaseline = 'bottom';
  ctx.fillStyle = style.textColor;
  ctx.fillText(text, 0, -3 - style.w / 2, Math.max(20, getDistance(from, to) - 8));
  ctx.restore();
}

/** Paints the bell of a drawing's alert at the right end of the visible part of its line. */
export function paintAlertBell(ctx: CanvasRenderingContext2D, [from, to]: Segment, color: string, plot: Box): void {
  const end = from.x > to.x ? from : to;
  ctx.save();
  ctx.translate(clamp(end.x - 12, plot.left + 8, plot.right - 10), clamp(end.y - 11, plot.top + 8, plot.bottom - 8));
  paintCircle(ctx, 0, 0, 7.5, color, { color });
  paintEmojiIcon(ctx, '🔔', 0, 0, getContrastTextColor(color));
  ctx.restore();
}

export function paintDashedFrame(ctx: CanvasRenderingContext2D, box: Box, color: string, isSelected: boolean): void {
  ctx.setLineDash([3, 3]);
  ctx.lineWidth = 1;
  ctx.strokeStyle = addAlpha(color, isSelected ? 0.9 : 0.5);
  ctx.strokeRect(
    alignToPixel(box.left),
    alignToPixel(box.top),
    Math.round(box.right - box.left),
    Math.round(box.bottom - box.top),
  );
  ctx.setLineDash([]);
}

export function paintHandleDot(
  ctx: CanvasRenderingContext2D,
  position: Point,
  color: string,
  fillColor: string,
  isSelected: boolean,
): void {
  paintCircle(ctx, position.x, position.y, isSelected ? 5 : 4, fillColor, { color, width: isSelected ? 2 : 1.5 });
}
