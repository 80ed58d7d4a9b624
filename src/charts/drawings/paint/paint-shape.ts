/** Paints the shapes of which a drawing consists, such as lines, areas and texts. */
import { addAlpha } from '../../../foundation/pictures/colors';
import type { Point } from '../../model/types';
import { getChartColors } from '../../paint/theme-colours';
import { alignToPixel, traceRoundRect } from '../../paint/canvas-shapes';
import { getChartFont } from '../../paint/chart-font';
import { type Box, clipSegmentToBox, splitIntoSegments, expandBoxByMargin } from '../geometry/segments';
import { getDashPattern, type DrawingStyle } from '../tools/drawing-style';
import type { Shape } from '../tools/tool';

/**
 * Strokes only the parts of the line near the plot. The canvas computes every dash of a dashed line, even far outside,
 * which is slow for long lines.
 */
function strokeInsidePlot(ctx: CanvasRenderingContext2D, points: readonly Point[], plot: Box): void {
  const strokeArea = expandBoxByMargin(plot, 8);
  let end: Point | null = null;
  ctx.beginPath();
  for (const segment of splitIntoSegments(points)) {
    const part = clipSegmentToBox(segment, strokeArea);
    if (!part) continue;
    const [from, to] = part;
    if (from !== end) ctx.moveTo(from.x, from.y);
    ctx.lineTo(to.x, to.y);
    end = to;
  }
  ctx.stroke();
}

export function paintShape(ctx: CanvasRenderingContext2D, shape: Shape, style: DrawingStyle, plot: Box): void {
  const { color = style.color, alpha, w = style.w, dash = getDashPattern(style) } = shape.pen ?? {};
  ctx.strokeStyle = ctx.fillStyle = alpha === undefined ? color : addAlpha(color, alpha);
  ctx.lineWidth = w;
  ctx.setLineDash([...dash]);
  switch (shape.kind) {
    case 'line':
      return strokeInsidePlot(ctx, shape.points, plot);
    case 'level': {
      const across = [shape.x, Math.max(shape.x, plot.right)].map((x) => ({ x, y: alignToPixel(shape.y) }));
      return strokeInsidePlot(ctx, across, plot);
    }
    case 'upright': {
      const down = [plot.top, plot.bottom].map((y) => ({ x: alignToPixel(shape.x), y }));
      return strokeInsidePlot(ctx, down, plot);
    }
    case 'area':
      ctx.beginPath();
      for (const { x, y } of shape.points) ctx.lineTo(x, y);
      return ctx.fill();
    case 'plate': {
      const { left, top, right, bottom } = shape.box;
      traceRoundRect(ctx, left, top, right - left, bottom - top, 5);
      return ctx.fill();
    }
    case 'words':
      // Plain text has the theme's text colour, because the drawing's own colour may be too light to read.
      if (shape.plain) ctx.fillStyle = getChartColors().text;
      ctx.font = getChartFont(600, shape.size);
      ctx.textAlign = 'left';
      ctx.textBaseline = shape.baseline;
      return ctx.fillText(shape.text, shape.at.x, shape.at.y);
  }
}
