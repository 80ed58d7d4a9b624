/** Paints the drawings of a chart over its candles. */
import { flag } from '../../model/settings';
import type { ChartLayout } from '../../model/types';
import { theme } from '../../paint/colours';
import { alertOf } from '../edits/alerts';
import type { DrawingBoard, DrawingDraft } from '../edits/drawing-board';
import { clipSegmentToBox } from '../geometry/segments';
import { DrawingCoordinates } from '../geometry/coordinates';
import { getLastStyle } from '../store/last-styles';
import type { Sketch } from '../tools/drawing';
import { styleOf } from '../tools/style';
import type { TextMeasurer } from '../tools/tool';
import { DEF, createFigure } from '../tools/tools';
import { paintShape } from './shapes';
import { paintBell, paintHandleDot, paintSelectionFrame, paintLabel } from './decorations';

/** What the functions of this file need to paint a drawing. */
interface Easel {
  ctx: CanvasRenderingContext2D;
  view: DrawingCoordinates;
  lettering: TextMeasurer;
}

/**
 * The opacity applies only between save and restore, so the alert bell painted after them keeps
 * full strength. The label and the bell share the clipped line, and both are left out when the
 * figure has no such line or clipping leaves nothing of it.
 */
function paintDrawing(
  { ctx, view: coordinates, lettering: textMeasurer }: Easel,
  drawing: Sketch,
  hasAlert: boolean,
): void {
  const style = styleOf(drawing);
  const { shapes, spine: labelLine } = createFigure(drawing, coordinates, textMeasurer);
  const visibleSpine = labelLine && clipSegmentToBox(labelLine, coordinates.plot);
  ctx.save();
  // Multiplying keeps any transparency already set on the context: 0.8 with a style opacity of 0.5
  // gives 0.4.
  ctx.globalAlpha *= style.opacity;
  for (const shape of shapes) paintShape(ctx, shape, style, coordinates.plot);
  // An undefined `showText` counts as shown; only an explicit false hides the text.
  if (visibleSpine && drawing.text && drawing.showText !== false) paintLabel(ctx, drawing.text, visibleSpine, style);
  ctx.restore();
  if (visibleSpine && hasAlert) paintBell(ctx, visibleSpine, style.color, coordinates.plot);
}

function paintMarks(
  { ctx, view: coordinates, lettering: textMeasurer }: Easel,
  drawing: Sketch,
  isSelected: boolean,
): void {
  const { color } = styleOf(drawing);
  const { frame, dots } = createFigure(drawing, coordinates, textMeasurer);
  // A frame replaces the dots entirely, so a figure that has one gets no handles here.
  if (frame) return paintSelectionFrame(ctx, frame, color, isSelected);
  // Dots are used as screen positions, while the tool's handles are data points and must be
  // converted first.
  const places =
    dots ?? DEF[drawing.type].handles(drawing, coordinates).map(({ spot: point }) => coordinates.toScreen(point));
  for (const place of places) paintHandleDot(ctx, place, color, theme().bg, isSelected);
}

/** Returns the unfinished drawing as it is painted. A channel is a single line until its width is being set. */
function sketchOf(draft: DrawingDraft): Sketch {
  // The style is still looked up by the draft's own type, so a channel at stage 1 looks like a
  // trend line in the channel's last style.
  const type = draft.type === 'channel' && draft.stage === 1 ? 'trend' : draft.type;
  return { ...draft, ...getLastStyle(draft.type), type };
}

export function paintDrawings(board: DrawingBoard, ctx: CanvasRenderingContext2D, layout: ChartLayout): void {
  const shown = flag('hide') ? [] : board.visible();
  // A draft is painted even while the stored drawings are hidden.
  if (shown.length === 0 && !board.draft) return;
  const context = { ctx, view: new DrawingCoordinates(board.chart, layout), lettering: board.getTextMeasurer() };
  ctx.save();
  ctx.lineCap = 'round';
  ctx.lineJoin = 'round';
  for (const drawing of shown) paintDrawing(context, drawing, alertOf(board, drawing.id) !== null);
  // Marks come after all drawings so that none covers them. If one drawing is both hovered and
  // selected, the set holds its id once and it is marked as selected.
  for (const id of new Set([board.hover, board.sel])) {
    const marked = shown.find((drawing) => drawing.id === id);
    if (marked) paintMarks(context, marked, id === board.sel);
  }
  if (board.draft) {
    const sketch = sketchOf(board.draft);
    paintDrawing(context, sketch, false);
    paintMarks(context, sketch, true);
  }
  ctx.restore();
}
