/** Paints the data of a chart: candles, a line of closing prices, bars from zero, or several lines. */
import { clamp } from '../../foundation/helpers';
import { addAlpha } from '../../foundation/pictures/colors';
import { isFiniteNumber } from '../../foundation/type-guards';
import type { ValuePoint } from '../model/types';
import { paintCandles } from './paint-candles';
import type { PaintFrame } from './paint-frame';
import { adaptLineColorToTheme } from './monochrome';
import { drawHorizontalLine, paintCircle } from './canvas-shapes';
import { type PixelPoint, strokePathWithArea } from './stroke-path-with-area';

export interface PaintedLineSeries {
  valueAt(index: number): number | null | undefined;
  color: string;
  width?: number;
  area?: boolean;
}

/**
 * Returns the lines that the chart shows, with the colours in which they are painted. The result is empty if the chart
 * shows candles or bars.
 */
export function getPaintedLineSeries({ plotData, th: colours }: PaintFrame): PaintedLineSeries[] {
  if (plotData.shape === 'line')
    return [{ valueAt: (i) => plotData.points[i]?.c, color: colours.ink || colours.accent, area: true }];
  if (plotData.shape !== 'lines') return [];
  return plotData.series.map((series) => ({
    ...series,
    valueAt: (i) => series.points[i]?.v,
    color: plotData.series.length === 1 ? adaptLineColorToTheme(series.color, colours) : series.color,
  }));
}

/** Returns, for each column of pixels that has points, the index after its last point. */
function getPixelColumnEnds({ layout: { X }, i0, i1 }: PaintFrame): number[] {
  const ends: number[] = [];
  for (let i = i0; i <= i1; i++) if (i === i1 || Math.floor(X(i)) !== Math.floor(X(i + 1))) ends.push(i + 1);
  return ends;
}

/**
 * Returns the positions of a line's points. In each column of pixels only the highest and the lowest value are kept,
 * because stroking more is slow and not visible.
 */
function getLinePoints(
  { layout: { X, Y }, i0 }: PaintFrame,
  { valueAt }: PaintedLineSeries,
  ends: readonly number[],
): PixelPoint[] {
  const places: PixelPoint[] = [];
  let i = i0;
  for (const end of ends) {
    let lowest = Infinity;
    let highest = -Infinity;
    let lowAt = -1;
    let highAt = -1;
    for (; i < end; i++) {
      const value = valueAt(i);
      if (!isFiniteNumber(value)) continue;
      if (value < lowest) lowAt = i;
      if (value > highest) highAt = i;
      lowest = Math.min(lowest, value);
      highest = Math.max(highest, value);
    }
    if (lowAt < 0) continue;
    if (highAt < lowAt) places.push([X(highAt), Y(highest)]);
    places.push([X(lowAt), Y(lowest)]);
    if (highAt > lowAt) places.push([X(highAt), Y(highest)]);
  }
  return places;
}

function paintBars({ ctx, layout, plotData, i0, i1, th: colours }: PaintFrame, bars: readonly ValuePoint[]): void {
  const { X, Y, slot } = layout;
  const width = clamp(slot * 0.68, 1, 20);
  const paint = (i: number, value: number | null | undefined): void => {
    if (!isFiniteNumber(value) || (value === 0 && plotData.data.mirrored)) return;
    ctx.fillStyle = value >= 0 ? colours.pos : colours.neg;
    ctx.fillRect(X(i) - width / 2, Math.min(Y(0), Y(value)), width, Math.max(1, Math.abs(Y(value) - Y(0))));
  };
  for (let i = i0; i <= i1; i++) {
    paint(i, bars[i]?.v);
    if (plotData.data.mirrored) paint(i, -(bars[i]?.under ?? 0));
  }
  drawHorizontalLine(ctx, layout, Y(0), { color: addAlpha(colours.text, 0.25) });
}

export function paintSeries(frame: PaintFrame): void {
  const { ctx, plotData, layout, th: colours } = frame;
  if (plotData.shape === 'candles') return paintCandles(frame, plotData.points);
  if (plotData.shape === 'bars') return paintBars(frame, plotData.points);
  if (plotData.shape === 'lines' && plotData.data.zero)
    drawHorizontalLine(ctx, layout, layout.Y(0), { color: addAlpha(colours.text, 0.22) });
  const ends = getPixelColumnEnds(frame);
  for (const line of getPaintedLineSeries(frame)) {
    const places = getLinePoints(frame, line, ends);
    if (places.length > 1)
      strokePathWithArea(ctx, places, line.color, line.width, layout.padT + layout.plotH, line.area);
    else for (const [x, y] of places) paintCircle(ctx, x, y, 4, line.color, { color: colours.bg });
  }
}
