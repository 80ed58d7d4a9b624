/** Moves a drawing, as a whole or by a handle. */
import type { Point } from '../../model/types';
import type { DrawingEditor, DrawingDrag } from '../edits/drawing-editor';
import { applyDrawingPatch } from '../edits/edit-drawings';
import { getDistance } from '../geometry/segments';
import type { DrawingCoordinates } from '../geometry/coordinates';
import { getShiftedDrawingPoints } from '../tools/drawing-tools';
import { getPointAtPointer } from './create-drawing';

/** The distance in pixels below which a press counts as a tap and not as a drag. */
const TAP_TOLERANCE = 3;
const DOUBLE_TAP_MS = 420;

/**
 * Updates the points of the dragged drawing. They are always computed from the stored drawing, so that rounding errors
 * don't add up.
 */
export function updateDrawingDrag(
  editor: DrawingEditor,
  drag: DrawingDrag,
  coordinates: DrawingCoordinates,
  pointer: Point,
): void {
  const drawing = editor.find(drag.id);
  if (!drawing || (!drag.movedPoints && getDistance(drag.from, pointer) < TAP_TOLERANCE)) return;
  const candles = coordinates.indexAt(pointer.x) - coordinates.idxOf(drag.grabbedPoint.t);
  if (drag.kind === 'none') drag.movedPoints = {};
  else if (drag.handle) drag.movedPoints = drag.handle.getMovedPoints(getPointAtPointer(coordinates, pointer));
  else
    drag.movedPoints = getShiftedDrawingPoints(
      drawing,
      candles,
      coordinates.toData(pointer).v - drag.grabbedPoint.v,
      coordinates,
    );
}

/**
 * Ends the drag and stores the drawing's new points, unless the drawing is locked. Returns false if the pointer hasn't
 * moved, which means that the press was a tap.
 */
export function finishDrawingDrag(editor: DrawingEditor, { id, kind, movedPoints }: DrawingDrag): boolean {
  editor.drag = null;
  if (movedPoints && kind !== 'none') applyDrawingPatch(editor, id, movedPoints);
  return movedPoints !== null;
}

/** Records a tap on a drawing and returns whether it is the second of two quick taps. */
export function detectDoubleTap(editor: DrawingEditor, drawingId: string): boolean {
  const isSecondTap = editor.lastTap?.id === drawingId && Date.now() - editor.lastTap.at < DOUBLE_TAP_MS;
  editor.lastTap = isSecondTap ? null : { id: drawingId, at: Date.now() };
  return isSecondTap;
}
