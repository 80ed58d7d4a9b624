/** Basic shapes and texts on the canvas of a chart. */
import type { ChartLayout } from '../model/types';
import { getChartFont, getChartFontSize } from './chart-font';

type Context = CanvasRenderingContext2D;

export interface StrokeStyle {
  color: string;
  width?: number;
  dash?: readonly number[];
}

/** Returns the centre of a pixel next to this coordinate, because a thin line is sharp there. */
export function alignToPixel(coordinate: number): number {
  return Math.round(coordinate) + 0.5;
}

function strokeLine(
  ctx: Context,
  x1: number,
  y1: number,
  x2: number,
  y2: number,
  { color, width = 1, dash }: StrokeStyle,
): void {
  ctx.strokeStyle = color;
  ctx.lineWidth = width;
  if (dash) ctx.setLineDash(dash);
  ctx.beginPath();
  ctx.moveTo(x1, y1);
  ctx.lineTo(x2, y2);
  ctx.stroke();
  if (dash) ctx.setLineDash([]);
}

/** Draws a line across the whole width of the plot. */
export function drawHorizontalLine(
  ctx: Context,
  { padL: plotLeft, plotW: plotWidth }: ChartLayout,
  y: number,
  stroke: StrokeStyle,
): void {
  strokeLine(ctx, plotLeft, alignToPixel(y), plotLeft + plotWidth, alignToPixel(y), stroke);
}

/** Draws a line of the given length downwards from the top of the plot. */
export function drawVerticalLine(
  ctx: Context,
  { padT: plotTop }: ChartLayout,
  x: number,
  height: number,
  stroke: StrokeStyle,
): void {
  strokeLine(ctx, alignToPixel(x), plotTop, alignToPixel(x), plotTop + height, stroke);
}

export function fillAndStroke(ctx: Context, fill: string, { color, width = 1 }: StrokeStyle): void {
  ctx.fillStyle = fill;
  ctx.fill();
  ctx.strokeStyle = color;
  ctx.lineWidth = width;
  ctx.stroke();
}

export function paintCircle(
  ctx: Context,
  x: number,
  y: number,
  radius: number,
  fill: string,
  outline: StrokeStyle,
): void {
  ctx.beginPath();
  ctx.arc(x, y, radius, 0, 2 * Math.PI);
  fillAndStroke(ctx, fill, outline);
}

/** Creates the path of a rounded rectangle. The caller must fill or stroke it. */
export function traceRoundRect(ctx: Context, x: number, y: number, w: number, h: number, r: number): void {
  const [right, bottom] = [x + w, y + h];
  ctx.beginPath();
  ctx.moveTo(x + r, y);
  ctx.lineTo(right - r, y);
  ctx.quadraticCurveTo(right, y, right, y + r);
  ctx.lineTo(right, bottom - r);
  ctx.quadraticCurveTo(right, bottom, right - r, bottom);
  ctx.lineTo(x + r, bottom);
  ctx.quadraticCurveTo(x, bottom, x, bottom - r);
  ctx.lineTo(x, y + r);
  ctx.quadraticCurveTo(x, y, x + r, y);
  ctx.closePath();
}

/** Writes a text whose left edge is at `x` and whose vertical centre is at `y`. */
export function paintText(ctx: Context, text: string, x: number, y: number, color: string, maxWidth?: number): void {
  ctx.fillStyle = color;
  ctx.textAlign = 'left';
  ctx.textBaseline = 'middle';
  ctx.fillText(text, x, y, maxWidth);
}

/** Paints a text on a coloured background, with its left edge at `x` and its vertical centre at `y`. */
function paintLabel(
  ctx: Context,
  text: string,
  x: number,
  y: number,
  backgroundColor: string,
  textColor: string,
  maxW: number,
): void {
  ctx.font = getChartFont(600);
  const height = Math.round(getChartFontSize() * 1.72);
  traceRoundRect(ctx, x, y - height / 2, Math.min(ctx.measureText(text).width, maxW - 8) + 10, height, 4);
  ctx.fillStyle = backgroundColor;
  ctx.fill();
  paintText(ctx, text, x + 5, y + 0.5, textColor, maxW - 8);
  ctx.font = getChartFont(500);
}

export function paintPriceScaleLabel(
  ctx: Context,
  layout: ChartLayout,
  text: string,
  y: number,
  backgroundColor: string,
  textColor: string,
): void {
  paintLabel(ctx, text, layout.padL + layout.plotW + 2, y, backgroundColor, textColor, layout.padR - 4);
}

/**
 * Calls `paint` while the canvas is clipped to the plot's width and to the given height. Restores the canvas's state
 * afterwards.
 */
export function paintInsidePlot(
  ctx: Context,
  { padL: plotLeft, plotW: plotWidth }: ChartLayout,
  top: number,
  height: number,
  paint: () => void,
): void {
  ctx.save();
  ctx.beginPath();
  ctx.rect(plotLeft, top, plotWidth, height);
  ctx.clip();
  paint();
  ctx.restore();
}
