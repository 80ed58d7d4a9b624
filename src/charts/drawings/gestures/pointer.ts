/** Handles mouse and touch events for drawings. The chart pans if a press isn't handled here. */
import { T } from '../../../foundation/i18n';
import { toast } from '../../../foundation/ui/toasts';
import { flag } from '../../model/settings';
import type { Point } from '../../model/types';
import type { DrawingBoard, ActiveTool } from '../edits/drawing-board';
import { remove } from '../edits/edits';
import { isInBox } from '../geometry/segments';
import type { DrawingCoordinates } from '../geometry/coordinates';
import { editDrawing } from '../sheets/settings-sheet';
import { DEF } from '../tools/tools';
import { dragDrawingTo, finishDrawingDrag, isDoubleTap } from './dragging';
import { findDrawingAt, handleAt } from './hit-test';
import { moveDraftPoint, pressWithTool, finishDraftPoint } from './placing';

/** The distances in pixels within which the pointer hits a handle, a drawing, or a drawing to erase. */
const MOUSE = { handle: 11, drawing: 8, eraser: 12 };
const FINGER = { handle: 21, drawing: 18, eraser: 18 };
const HOVERED_HANDLE = 10;

function erase(board: DrawingBoard, coordinates: DrawingCoordinates, pointer: Point, maxDistance: number): void {
  const found = findDrawingAt(board, coordinates, pointer, maxDistance);
  if (found) remove(board, found.id);
  else toast(T('Нажмите на линию, которую нужно стереть'));
}

function grab(board: DrawingBoard, coordinates: DrawingCoordinates, pointer: Point, reach: typeof MOUSE): boolean {
  const handle = handleAt(board, coordinates, pointer, reach.handle) ?? undefined;
  const drawing = handle ? board.selected() : findDrawingAt(board, coordinates, pointer, reach.drawing);
  board.select(drawing?.id ?? null);
  if (!drawing) return false;
  const kind = handle ? 'handle' : board.locked(drawing) ? 'none' : 'move';
  board.drag = { kind, id: drawing.id, handle, from: pointer, under: coordinates.toData(pointer), to: null };
  return true;
}

function usesOnePress(tool: ActiveTool): boolean {
  return tool === 'erase' || tool === 'text' || DEF[tool].pts === 1;
}

function useTool(
  board: DrawingBoard,
  coordinates: DrawingCoordinates,
  tool: ActiveTool,
  pointer: Point,
  reach: typeof MOUSE,
): void {
  if (tool === 'erase') erase(board, coordinates, pointer, reach.eraser);
  else pressWithTool(board, coordinates, tool, pointer);
}

export function press(board: DrawingBoard, pointer: Point, isTouch: boolean): boolean {
  const coordinates = board.view();
  if (!coordinates) return false;
  board.host.activate();
  if (!isInBox(pointer, coordinates.plot)) return false;
  const reach = isTouch ? FINGER : MOUSE;
  if (!board.tool) return !flag('hide') && grab(board, coordinates, pointer, reach);
  // A second finger may follow and make this a pinch, so the tool is used only when the finger lifts.
  if (isTouch && usesOnePress(board.tool)) board.tap = pointer;
  else useTool(board, coordinates, board.tool, pointer, reach);
  board.chart.draw();
  return true;
}

/** Cancels the new drawing because a second finger has turned the press into a pinch. */
export function cancelPress(board: DrawingBoard, pointer: Point): void {
  board.tap = null;
  if (board.drag) release(board, pointer, true);
  else if (board.draft && !board.draft.armed) board.draft = null;
  board.chart.draw();
}

export function move(board: DrawingBoard, pointer: Point): void {
  const coordinates = board.view();
  if (board.tap) board.tap = pointer;
  else if (coordinates && board.draft) moveDraftPoint(board.draft, coordinates, pointer);
  else if (coordinates && board.drag) dragDrawingTo(board, board.drag, coordinates, pointer);
  else return;
  board.chart.draw();
}

/**
 * Finishes a press. `cancelled`: the system has ended the touch. What was dragged is stored, but the touch doesn't
 * count as a tap.
 */
export function release(board: DrawingBoard, pointer: Point, cancelled = false): void {
  const { draft, drag, tap: pendingTap, tool } = board;
  const coordinates = board.view();
  if (pendingTap) {
    board.tap = null;
    if (coordinates && tool && !cancelled) useTool(board, coordinates, tool, pointer, FINGER);
    board.chart.draw();
  } else if (drag) {
    const wasTap = !finishDrawingDrag(board, drag) && !cancelled;
    if (wasTap && isDoubleTap(board, drag.id)) editDrawing(board, drag.id);
  } else if (draft) {
    const barelyBegun = !draft.armed && !draft.moved && !draft.pts;
    if (!coordinates || (cancelled && barelyBegun)) board.draft = null;
    else if (!(cancelled && draft.armed)) finishDraftPoint(board, draft, coordinates, pointer);
    board.chart.draw();
  }
}

/** Returns the coordinates if the mouse can select a drawing at this position, and null otherwise. */
function openAt(board: DrawingBoard, pointer: Point | null): DrawingCoordinates | null {
  const coordinates = board.view();
  return coordinates && pointer && !board.tool && !flag('hide') && isInBox(pointer, coordinates.plot)
    ? coordinates
    : null;
}

function underMouse(board: DrawingBoard, pointer: Point | null): { id: string | null; cursor: string | null } {
  const coordinates = openAt(board, pointer);
  if (!coordinates || !pointer) return { id: null, cursor: null };
  if (handleAt(board, coordinates, pointer, HOVERED_HANDLE)) return { id: board.sel, cursor: 'move' };
  const id = findDrawingAt(board, coordinates, pointer, MOUSE.drawing)?.id ?? null;
  return { id, cursor: id && 'pointer' };
}

/** Highlights the drawing under the mouse and returns the CSS cursor. Null leaves the cursor to the chart. */
export function hover(board: DrawingBoard, pointer: Point | null): string | null {
  const { id, cursor } = underMouse(board, pointer);
  if (id !== board.hover) board.chart.draw();
  board.hover = id;
  if (!pointer || !board.tool) return cursor;
  if (board.draft?.armed) move(board, pointer);
  return board.tool === 'erase' ? 'cell' : 'crosshair';
}

function pickAt(board: DrawingBoard, pointer: Point): string | null {
  const coordinates = openAt(board, pointer);
  const found = coordinates && findDrawingAt(board, coordinates, pointer, MOUSE.drawing);
  if (found) board.select(found.id);
  return found?.id ?? null;
}

export function handleDoubleClick(board: DrawingBoard, pointer: Point): boolean {
  const id = pickAt(board, pointer);
  if (id) editDrawing(board, id);
  return id !== null;
}

export function handleRightClick(board: DrawingBoard, pointer: Point): boolean {
  return board.tool ? board.cancel() : pickAt(board, pointer) !== null;
}
