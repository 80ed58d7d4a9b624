/**
 * Coloured labels on the price scale: for indicators, for the points of the selected drawing and for horizontal levels.
 */
import { getContrastTextColor } from '../../../foundation/pictures/colors';
import { isDrawingToolbarOptionOn } from '../../model/chart-settings';
import type { ValueFormatter, ChartLayout } from '../../model/types';
import { traceRoundRect, paintText } from '../../paint/canvas-shapes';
import { getChartFont } from '../../paint/chart-font';
import type { DrawingEditor } from '../edits/drawing-editor';
import { DrawingCoordinates } from '../geometry/coordinates';
import type { Drawing } from '../tools/drawing';
import { getDrawingStyle } from '../tools/drawing-style';
import { DRAWING_TOOLS } from '../tools/drawing-tools';
import { createShiftAwayFromPriceLabel } from '../../model/price-label';

export interface PriceScaleLabel {
  v: number;
  color: string;
  /** The vertical centre of the label in pixels. If it is left out, the label is at the height of its price. */
  y?: number;
}

/** The smallest distance in pixels between the centres of two labels. */
const MIN_LABEL_DISTANCE = 15;

/**
 * Returns the labels for the points of the selected drawing and for horizontal levels. Those of the selected drawing
 * come first, because earlier labels take precedence where labels overlap.
 */
export function getDrawingPriceScaleLabels(editor: DrawingEditor, layout: ChartLayout): PriceScaleLabel[] {
  if (isDrawingToolbarOptionOn('hide')) return [];
  const coordinates = new DrawingCoordinates(editor.chart, layout);
  const avoidPriceLabel = createShiftAwayFromPriceLabel(editor.chart.points(), layout);
  const createLabels = (drawing: Drawing): PriceScaleLabel[] =>
    DRAWING_TOOLS[drawing.type].handles(drawing, coordinates).map(({ point }) => ({
      v: point.v,
      color: getDrawingStyle(drawing).color,
      y: avoidPriceLabel(layout.Y(point.v)),
    }));
  const shown = editor.visible();
  return [
    ...shown.filter(({ id, type }) => id === editor.sel && DRAWING_TOOLS[type].ignoredCoordinate !== 'v'),
    ...shown.filter(({ id, type }) => id !== editor.sel && DRAWING_TOOLS[type].level),
  ].flatMap(createLabels);
}

/** Returns the labels that are in view. Of two that would overlap, only the earlier one is returned. */
export function selectFittingPriceScaleLabels(
  labels: readonly PriceScaleLabel[],
  { Y: getY, padT: plotTop, plotH: plotHeight }: ChartLayout,
): PriceScaleLabel[] {
  const visibleLabels: PriceScaleLabel[] = [];
  const yOf = ({ v, y }: PriceScaleLabel): number => y ?? getY(v);
  for (const label of labels) {
    const y = yOf(label);
    if (
      y >= plotTop + 2 &&
      y <= plotTop + plotHeight - 2 &&
      visibleLabels.every((other) => Math.abs(yOf(other) - y) >= MIN_LABEL_DISTANCE)
    )
      visibleLabels.push(label);
  }
  return visibleLabels;
}

/** Paints the labels that `selectFittingPriceScaleLabels` returns, and returns their vertical centres. */
export function paintFittingPriceScaleLabels(
  ctx: CanvasRenderingContext2D,
  layout: ChartLayout,
  formatValue: ValueFormatter,
  labels: readonly PriceScaleLabel[],
): number[] {
  const visibleLabels = selectFittingPriceScaleLabels(labels, layout).map(({ v, color, y = layout.Y(v) }) => ({
    v,
    color,
    y,
  }));
  const left = layout.padL + layout.plotW + 2;
  const maxTextWidth = layout.padR - 12;
  ctx.save();
  ctx.font = getChartFont(600);
  for (const { v, color, y } of visibleLabels) {
    const text = formatValue(v);
    traceRoundRect(ctx, left, y - 9, Math.min(maxTextWidth, ctx.measureText(text).width) + 10, 18, 4);
    ctx.fillStyle = color;
    ctx.fill();
    paintText(ctx, text, left + 5, y + 0.5, getContrastTextColor(color), maxTextWidth);
  }
  ctx.restore();
  return visibleLabels.map(({ y }) => y);
}
