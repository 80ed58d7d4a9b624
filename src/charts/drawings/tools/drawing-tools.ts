/** All drawing tools by their ids, and functions that work with any of them. */
import type { DrawingCoordinates } from '../geometry/coordinates';
import { arrow } from './arrow';
import { brush } from './brush';
import { channel } from './channel';
import { getDrawingEnds, type DrawingPoints, type DrawingSketch, type ToolId, getChannelPriceOffset } from './drawing';
import { ellipse } from './ellipse';
import { fib } from './fib';
import { hline } from './hline';
import { hray } from './hray';
import { getDrawingStyle } from './drawing-style';
import { measure } from './measure';
import { ray } from './ray';
import { rect } from './rect';
import { text } from './text';
import type { DrawingGeometry, TextMeasurer, DrawingTool } from './tool';
import { trend } from './trend';
import { vline } from './vline';
import { xline } from './xline';

/** The definitions of the tools, in the order of the toolbar. */
export const DRAWING_TOOLS: Readonly<Record<ToolId, DrawingTool>> = {
  trend,
  ray,
  xline,
  arrow,
  hline,
  hray,
  vline,
  channel,
  rect,
  ellipse,
  brush,
  fib,
  measure,
  text,
};

export const TOOL_IDS = Object.keys(DRAWING_TOOLS) as ToolId[];

export function isToolId(id: unknown): id is ToolId {
  return typeof id === 'string' && Object.hasOwn(DRAWING_TOOLS, id);
}

export function computeDrawingGeometry(
  drawing: DrawingSketch,
  coordinates: DrawingCoordinates,
  textMeasurer: TextMeasurer,
): DrawingGeometry {
  const tool = DRAWING_TOOLS[drawing.type];
  const [from, to] = getDrawingEnds(drawing);
  const [a, b] = [coordinates.toScreen(from, tool.centred), coordinates.toScreen(to, tool.centred)];
  return tool.getGeometry({
    drawing,
    style: getDrawingStyle(drawing),
    a,
    b,
    coordinates,
    textMeasurer,
  });
}

/**
 * Returns the drawing's points after moving it by a number of candles and a price difference. Drawings that are always
 * placed at the middle of a candle, such as a vertical line, are at the middle of a candle after the move, too.
 */
export function getShiftedDrawingPoints(
  drawing: DrawingSketch,
  candleCount: number,
  priceChange: number,
  coordinates: DrawingCoordinates,
): DrawingPoints {
  const { centred, pts } = DRAWING_TOOLS[drawing.type];
  const move = ({ t, v }: { t: number; v: number }) => ({
    t: centred
      ? coordinates.getNearestCandleOpenTime(coordinates.later(coordinates.getOpenTimeOfCandleAt(t), candleCount))
      : coordinates.later(t, candleCount),
    v: v + priceChange,
  });
  const [a, b] = getDrawingEnds(drawing);
  if (pts === 'path') return { pts: drawing.pts?.map(move) };
  return pts === 1 ? { a: move(a) } : { a: move(a), b: move(b) };
}

/**
 * Returns the prices at which the drawing's alert fires at a given moment: two for a channel, and one for other
 * drawings. The list is empty if the drawing doesn't extend to that moment, is vertical or can't have an alert. The
 * drawing's times and `moment` can also be candle indexes.
 */
export function getDrawingLinePricesAt(drawing: DrawingSketch, moment: number): number[] {
  const tool = DRAWING_TOOLS[drawing.type];
  const [a, b] = getDrawingEnds(drawing);
  const span = tool.getAlertTimeRange?.(a, b);
  if (!span || moment < span[0] || moment > span[1]) return [];
  if (tool.pts === 1) return [a.v];
  if (a.t === b.t) return [];
  const price = a.v + ((b.v - a.v) * (moment - a.t)) / (b.t - a.t);
  return tool.pts === 3 ? [price, price + getChannelPriceOffset(drawing)] : [price];
}
