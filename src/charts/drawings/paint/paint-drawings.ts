/**
 * Paints a chart's drawings over its candles, and the handles of the selected drawing and of the one under the pointer.
 */
import { isDrawingToolbarOptionOn } from '../../model/chart-settings';
import type { ChartLayout } from '../../model/types';
import { getChartColors } from '../../paint/theme-colours';
import { getEnabledDrawingAlert } from '../edits/drawing-alerts';
import type { DrawingEditor, DrawingDraft } from '../edits/drawing-editor';
import { clipSegmentToBox } from '../geometry/segments';
import { DrawingCoordinates } from '../geometry/coordinates';
import { getLastStyleOfTool } from '../store/last-styles';
import type { DrawingSketch } from '../tools/drawing';
import { getDrawingStyle } from '../tools/drawing-style';
import type { TextMeasurer } from '../tools/tool';
import { DRAWING_TOOLS, computeDrawingGeometry } from '../tools/drawing-tools';
import { paintShape } from './paint-shape';
import { paintAlertBell, paintHandleDot, paintDashedFrame, paintDrawingLabel } from './decorations';

interface PaintContext {
  /**
   * Opacity, line caps and joins set on this context are undone by matching save and restore
   * calls.
   */
  ctx: CanvasRenderingContext2D;
  coordinates: DrawingCoordinates;
  textMeasurer: TextMeasurer;
}

/**
 * Paints the shapes first, then the label over them at the same opacity. The bell follows after
 * the restore, so a faint drawing still has a fully opaque bell.
 */
function paintDrawing(
  { ctx, coordinates, textMeasurer }: PaintContext,
  drawing: DrawingSketch,
  hasAlert: boolean,
): void {
  const style = getDrawingStyle(drawing);
  const { shapes, labelLine } = computeDrawingGeometry(drawing, coordinates, textMeasurer);
  // Clipping keeps the label and the bell on the part of the line inside the plot. Without a
  // visible part, neither is painted.
  const visibleSpine = labelLine && clipSegmentToBox(labelLine, coordinates.plot);
  ctx.save();
  ctx.globalAlpha *= style.opacity;
  for (const shape of shapes) paintShape(ctx, shape, style, coordinates.plot);
  if (visibleSpine && drawing.text && drawing.showText !== false)
    paintDrawingLabel(ctx, drawing.text, visibleSpine, style);
  ctx.restore();
  if (visibleSpine && hasAlert) paintAlertBell(ctx, visibleSpine, style.color, coordinates.plot);
}

/**
 * Chooses one kind of mark: the frame if the geometry has one, otherwise its dots, otherwise the
 * tool's handles. The geometry is computed again here because marks are painted in a later pass
 * than the drawing itself.
 */
function paintSelectionMarks(
  { ctx, coordinates, textMeasurer }: PaintContext,
  drawing: DrawingSketch,
  isSelected: boolean,
): void {
  const { color } = getDrawingStyle(drawing);
  const { frame, dots } = computeDrawingGeometry(drawing, coordinates, textMeasurer);
  if (frame) return paintDashedFrame(ctx, frame, color, isSelected);
  // An empty `dots` array still counts as given and yields no marks; only null or undefined falls
  // back to the handles.
  const places =
    dots ?? DRAWING_TOOLS[drawing.type].handles(drawing, coordinates).map(({ point }) => coordinates.toScreen(point));
  for (const place of places) paintHandleDot(ctx, place, color, getChartColors().bg, isSelected);
}

/** Returns the unfinished drawing as it is painted. A channel is a single line until its width is being set. */
function getDraftPreview(draft: DrawingDraft): DrawingSketch {
  const type = draft.type === 'channel' && draft.stage === 1 ? 'trend' : draft.type;
  // The order of the spreads matters: the last style overrides fields of the same name in the
  // draft, and `type` comes last so that the preview type wins over both.
  return { ...draft, ...getLastStyleOfTool(draft.type), type };
}

export function paintDrawings(editor: DrawingEditor, ctx: CanvasRenderingContext2D, layout: ChartLayout): void {
  const shown = isDrawingToolbarOptionOn('hide') ? [] : editor.visible();
  if (shown.length === 0 && !editor.draft) return;
  const context = {
    ctx,
    coordinates: new DrawingCoordinates(editor.chart, layout),
    textMeasurer: editor.getTextMeasurer(),
  };
  ctx.save();
  ctx.lineCap = 'round';
  ctx.lineJoin = 'round';
  for (const drawing of shown) paintDrawing(context, drawing, getEnabledDrawingAlert(editor, drawing.id) !== null);
  // The selected id comes second, so with 'a' hovered and 'b' selected, the marks of 'b' lie over
  // those of 'a'. A null id, or one that is not among the shown drawings, matches nothing and is
  // skipped.
  for (const id of new Set([editor.hover, editor.sel])) {
    const marked = shown.find((drawing) => drawing.id === id);
    if (marked) paintSelectionMarks(context, marked, id === editor.sel);
  }
  // The draft is painted last, above the stored drawings and their marks. It is passed as having
  // no alert and is marked as selected.
  if (editor.draft) {
    const sketch = getDraftPreview(editor.draft);
    paintDrawing(context, sketch, false);
    paintSelectionMarks(context, sketch, true);
  }
  ctx.restore();
}
