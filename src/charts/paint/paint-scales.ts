/** Paints the grid, the texts of the price scale and the time axis, the last value's label, and the reference lines. */
import { clamp } from '../../foundation/helpers';
import { addAlpha } from '../../foundation/pictures/colors';
import { isFiniteNumber } from '../../foundation/type-guards';
import type { ChartLayout, ReferenceLine } from '../model/types';
import type { PaintFrame } from './paint-frame';
import { dropLabelPartsToFit } from './shorten-label';
import { drawHorizontalLine, traceRoundRect, paintPriceScaleLabel, drawVerticalLine, paintText } from './canvas-shapes';
import { paintEmojiIcon, EMOJI_ICON_WIDTH, splitLeadingEmoji } from './emoji-icons';
import { getChartFont } from './chart-font';

/**
 * The text colour of reference lines' labels. It is dark, because the labels have bright backgrounds in every theme.
 */
const LINE_LABEL_TEXT_COLOR = '#111';
const LINE_LABEL_HEIGHT = 18;
const LINE_LABEL_DISTANCE = 20;
/**
 * The smallest width to which the text of a label is compressed, relative to its normal width. Narrower text would be
 * hard to read.
 */
const MIN_TEXT_SCALE = 0.85;
/** The highest number of labels at each edge of the plot for reference lines that are out of view. */
const MAX_LINES_AT_EDGE = 3;

/** Limits the vertical centre of a label, so that the whole label is inside the plot. */
function clampToPlot({ padT, plotH }: ChartLayout, y: number): number {
  return clamp(y, padT + 10, padT + plotH - 10);
}

export function paintGrid({ ctx, layout, ticks, times, th: colours }: PaintFrame): void {
  for (const { y } of ticks) drawHorizontalLine(ctx, layout, y, { color: colours.grid });
  for (const { x } of times) drawVerticalLine(ctx, layout, x, layout.plotH, { color: colours.grid });
}

/**
 * Paints the texts of the price scale and the time axis. Leaves out prices that a label would partly cover, and times
 * that would extend beyond the plot. `indicatorAndDrawingLabelYs` are the vertical centres of the labels of indicators
 * and drawings.
 */
export function paintTickLabels(frame: PaintFrame, indicatorAndDrawingLabelYs: readonly number[]): void {
  const { ctx, layout, plotData, ticks, times, lastValueLabelY, th: colours } = frame;
  const { padL, padT, plotW, plotH, h, Y } = layout;
  const levels = (plotData.data.refLines ?? []).map((line) => Y(line?.v ?? NaN));
  const lineLabelYs = levels.filter((y) => y >= padT && y <= padT + plotH).map((y) => clampToPlot(layout, y));
  const labelYs = [lastValueLabelY ?? NaN, ...lineLabelYs, ...indicatorAndDrawingLabelYs];
  ctx.font = getChartFont(500);
  for (const { y, text } of ticks)
    if (!labelYs.some((labelY) => Math.abs(y - labelY) <= 15)) paintText(ctx, text, padL + plotW + 8, y, colours.axis);
  ctx.fillStyle = colours.axis;
  ctx.textAlign = 'center';
  ctx.textBaseline = 'alphabetic';
  for (const { x, text } of times) {
    const half = ctx.measureText(text).width / 2;
    if (x - half >= padL && x + half <= padL + plotW) ctx.fillText(text, x, h - 6);
  }
}

export function paintLastValueLabel({
  ctx,
  layout,
  plotData,
  lastValue,
  lastValueLabelY,
  formatValue,
  th: colours,
}: PaintFrame): void {
  const point = plotData.points.at(-1);
  if (!point || lastValue === null || lastValueLabelY === null) return;
  const [color, ink] =
    lastValue >= ('o' in point ? point.o : 0) ? [colours.pos, colours.onPos] : [colours.neg, colours.onNeg];
  const y = layout.Y(lastValue);
  if (y >= layout.padT && y <= layout.padT + layout.plotH)
    drawHorizontalLine(ctx, layout, y, { color: addAlpha(color, 0.7), dash: [2, 3] });
  paintPriceScaleLabel(ctx, layout, formatValue(lastValue), lastValueLabelY, color, ink);
}

function paintLineLabel({ ctx, layout }: PaintFrame, arrow: string, label: string, y: number, color: string): void {
  const { padL, plotW } = layout;
  const [emoji, whole] = splitLeadingEmoji(label);
  ctx.font = getChartFont(600);
  const afterArrow = ctx.measureText(arrow).width;
  const indent = afterArrow + (emoji ? EMOJI_ICON_WIDTH : 0);
  const words = dropLabelPartsToFit(
    whole,
    (text) => ctx.measureText(text).width * MIN_TEXT_SCALE <= plotW - 24 - indent,
  );
  const width = Math.min(plotW - 12, indent + ctx.measureText(words).width + 12);
  traceRoundRect(ctx, padL + 6, y - LINE_LABEL_HEIGHT / 2, width, LINE_LABEL_HEIGHT, 5);
  ctx.fillStyle = addAlpha(color, 0.94);
  ctx.fill();
  paintText(ctx, arrow, padL + 12, y + 0.5, LINE_LABEL_TEXT_COLOR);
  if (emoji) paintEmojiIcon(ctx, emoji, padL + 16.5 + afterArrow, y, LINE_LABEL_TEXT_COLOR);
  paintText(ctx, words, padL + 12 + indent, y + 0.5, LINE_LABEL_TEXT_COLOR, width - 12 - indent);
}

function getLineLabel({ label = '' }: ReferenceLine, lastValue: number | null): string {
  return typeof label === 'function' ? label(lastValue) : label;
}

type VisibleLine = ReferenceLine & { v: number };

/**
 * Groups the reference lines into those above the view, in view, and below the view. Of those out of view only the
 * nearest few are returned, the nearest first.
 */
function groupLinesByPosition({
  layout: { lo, hi },
  plotData,
}: PaintFrame): Record<'above' | 'within' | 'below', VisibleLine[]> {
  const lines = (plotData.data.refLines ?? []).filter((line): line is VisibleLine => isFiniteNumber(line?.v));
  const beyond = (edge: number, direction: 1 | -1): VisibleLine[] =>
    lines
      .filter(({ v }) => (v - edge) * direction > 0)
      .toSorted((a, b) => (a.v - b.v) * direction)
      .slice(0, MAX_LINES_AT_EDGE);
  return { above: beyond(hi, 1), within: lines.filter(({ v }) => v >= lo && v <= hi), below: beyond(lo, -1) };
}

/**
 * Returns the height in pixels of the labels at the plot's top edge. These labels stand for reference lines whose
 * values are above the visible range.
 */
export function getTopReferenceLabelsHeight(frame: PaintFrame): number {
  return groupLinesByPosition(frame).above.length * LINE_LABEL_DISTANCE;
}

function paintLineInView(frame: PaintFrame, line: VisibleLine): void {
  const { ctx, layout, lastValueLabelY } = frame;
  const y = layout.Y(line.v);
  const clampedY = clampToPlot(layout, y);
  drawHorizontalLine(ctx, layout, y, { color: addAlpha(line.color, 0.95), width: 1.4, dash: [6, 4] });
  if (lastValueLabelY === null || Math.abs(clampedY - lastValueLabelY) > 17)
    paintPriceScaleLabel(ctx, layout, frame.formatValue(line.v), clampedY, line.color, LINE_LABEL_TEXT_COLOR);
  const label = line.noLabel ? '' : getLineLabel(line, frame.lastValue);
  if (label) paintLineLabel(frame, '', label, clampedY, line.color);
}

/**
 * Paints the reference lines. The nearest lines out of view have a label with an arrow at the plot's edge, sorted by
 * value.
 */
export function paintReferenceLines(frame: PaintFrame): void {
  const { above, within, below } = groupLinesByPosition(frame);
  const atEdge = (lines: ReferenceLine[], arrow: string, inwards: 1 | -1): void => {
    const edge = clampToPlot(frame.layout, -inwards * Infinity);
    lines.toReversed().forEach((line, row) => {
      const y = clampToPlot(frame.layout, edge + inwards * row * LINE_LABEL_DISTANCE);
      paintLineLabel(frame, arrow, getLineLabel(line, frame.lastValue), y, line.color);
    });
  };
  for (const line of within) paintLineInView(frame, line);
  atEdge(above, '▲ ', 1);
  atEdge(below, '▼ ', -1);
}
