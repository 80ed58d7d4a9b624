/** Finds the drawing or the handle under the pointer. */
import type { Point } from '../../model/types';
import type { DrawingBoard } from '../edits/drawing-board';
import { gap, distanceToPolyline, isInPolygon } from '../geometry/segments';
import type { DrawingCoordinates } from '../geometry/coordinates';
import type { Drawing } from '../tools/drawing';
import type { DrawingFigure, DrawingHandle, Shape } from '../tools/tool';
import { DEF, createFigure } from '../tools/tools';

/** The distance in pixels to the left of a level's start at which it can still be selected. */
const LEAD = 6;

function gapToShape(press: Point, shape: Shape, picked: boolean): number {
  if (shape.kind === 'line' && !shape.guide) return distanceToPolyline(press, shape.points);
  if (shape.kind === 'level' && press.x >= shape.x - LEAD) return Math.abs(press.y - shape.y);
  if (shape.kind === 'upright') return Math.abs(press.x - shape.x);
  if (shape.kind === 'area' && picked && isInPolygon(press, shape.points)) return 0;
  return Infinity;
}

function gapToFigure(press: Point, figure: DrawingFigure, picked: boolean): number {
  return Math.min(figure.near?.(press) ?? Infinity, ...figure.shapes.map((shape) => gapToShape(press, shape, picked)));
}

/** Returns the nearest drawing within `maxDistance` pixels. Of equally near ones it is the topmost. */
export function findDrawingAt(
  board: DrawingBoard,
  view: DrawingCoordinates,
  press: Point,
  reach: number,
): Drawing | null {
  const lettering = board.getTextMeasurer();
  let found: Drawing | null = null;
  for (const drawing of board.visible().toReversed()) {
    const away = gapToFigure(press, createFigure(drawing, view, lettering), drawing.id === board.sel);
    if (away < reach) [found, reach] = [drawing, away];
  }
  return found;
}

/** Returns the nearest handle of the selected drawing, unless the drawing is locked. */
export function handleAt(
  board: DrawingBoard,
  view: DrawingCoordinates,
  press: Point,
  reach: number,
): DrawingHandle | null {
  const drawing = board.visible().find(({ id }) => id === board.sel);
  if (!drawing || board.locked(drawing) || DEF[drawing.type].pts === 1) return null;
  let found: DrawingHandle | null = null;
  for (const handle of DEF[drawing.type].handles(drawing, view)) {
    const away = gap(press, view.toScreen(handle.spot));
    if (away <= reach) [found, reach] = [handle, away];
  }
  return found;
}
