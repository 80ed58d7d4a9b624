/** Finds the drawing or the handle under the pointer. */
import type { Point } from '../../model/types';
import type { DrawingEditor } from '../edits/drawing-editor';
import { getDistance, getDistanceToPolyline, isInPolygon } from '../geometry/segments';
import type { DrawingCoordinates } from '../geometry/coordinates';
import type { Drawing } from '../tools/drawing';
import type { DrawingGeometry, DrawingHandle, Shape } from '../tools/tool';
import { DRAWING_TOOLS, computeDrawingGeometry } from '../tools/drawing-tools';

/** A horizontal line that begins at a point can still be selected this many pixels to the left of that point. */
const LEVEL_START_TOLERANCE = 6;

function getDistanceToShape(pointer: Point, shape: Shape, isSelected: boolean): number {
  if (shape.kind === 'line' && !shape.guide) return getDistanceToPolyline(pointer, shape.points);
  if (shape.kind === 'level' && pointer.x >= shape.x - LEVEL_START_TOLERANCE) return Math.abs(pointer.y - shape.y);
  if (shape.kind === 'upright') return Math.abs(pointer.x - shape.x);
  if (shape.kind === 'area' && isSelected && isInPolygon(pointer, shape.points)) return 0;
  return Infinity;
}

function getDistanceToGeometry(pointer: Point, geometry: DrawingGeometry, isSelected: boolean): number {
  return Math.min(
    geometry.near?.(pointer) ?? Infinity,
    ...geometry.shapes.map((shape) => getDistanceToShape(pointer, shape, isSelected)),
  );
}

/**
 * Returns the nearest drawing within `maxDistance` pixels. Of drawings at the same distance, the topmost is returned.
 */
export function findDrawingAt(
  editor: DrawingEditor,
  coordinates: DrawingCoordinates,
  pointer: Point,
  maxDistance: number,
): Drawing | null {
  const textMeasurer = editor.getTextMeasurer();
  let found: Drawing | null = null;
  for (const drawing of editor.visible().toReversed()) {
    const distance = getDistanceToGeometry(
      pointer,
      computeDrawingGeometry(drawing, coordinates, textMeasurer),
      drawing.id === editor.sel,
    );
    if (distance < maxDistance) [found, maxDistance] = [drawing, distance];
  }
  return found;
}

/**
 * Returns the nearest handle of the selected drawing within `maxDistance` pixels. Returns null if there is none, if the
 * drawing is locked, or if it has only one point.
 */
export function findSelectedDrawingHandleAt(
  editor: DrawingEditor,
  coordinates: DrawingCoordinates,
  pointer: Point,
  maxDistance: number,
): DrawingHandle | null {
  const drawing = editor.visible().find(({ id }) => id === editor.sel);
  if (!drawing || editor.locked(drawing) || DRAWING_TOOLS[drawing.type].pts === 1) return null;
  let found: DrawingHandle | null = null;
  for (const handle of DRAWING_TOOLS[drawing.type].handles(drawing, coordinates)) {
    const distance = getDistance(pointer, coordinates.toScreen(handle.point));
    if (distance <= maxDistance) [found, maxDistance] = [handle, distance];
  }
  return found;
}
