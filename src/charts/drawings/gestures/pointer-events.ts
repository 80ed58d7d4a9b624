/** Handles mouse and touch events for drawings. The chart pans if a press isn't handled here. */
import { T } from '../../../foundation/i18n';
import { toast } from '../../../foundation/ui/toasts';
import { flag } from '../../model/chart-settings';
import type { Point } from '../../model/types';
import type { DrawingBoard, ActiveTool } from '../edits/drawing-board';
import { removeDrawing } from '../edits/edit-drawings';
import { isInBox } from '../geometry/segments';
import type { DrawingCoordinates } from '../geometry/coordinates';
import { openDrawingSettings } from '../sheets/drawing-settings-sheet';
import { DEF } from '../tools/drawing-tools';
import { dragDrawingTo, finishDrawingDrag, isDoubleTap } from './drag-drawing';
import { findDrawingAt, findHandleAt } from './hit-test';
import { moveDraftPoint, startDrawing, finishDraftPoint } from './create-drawing';

/** The distances in pixels within which the pointer hits a handle, a drawing, or a drawing to erase. */
const MOUSE_REACH = { handle: 11, drawing: 8, eraser: 12 };
const FINGER_REACH = { handle: 21, drawing: 18, eraser: 18 };
const HOVERED_HANDLE_REACH = 10;

function eraseDrawingAt(
  board: DrawingBoard,
  coordinates: DrawingCoordinates,
  pointer: Point,
  maxDistance: number,
): void {
  const found = findDrawingAt(board, coordinates, pointer, maxDistance);
  if (found) removeDrawing(board, found.id);
  else toast(T('Нажмите на линию, которую нужно стереть'));
}

function selectAndGrabDrawingAt(
  board: DrawingBoard,
  coordinates: DrawingCoordinates,
  pointer: Point,
  reach: typeof MOUSE_REACH,
): boolean {
  const handle = findHandleAt(board, coordinates, pointer, reach.handle) ?? undefined;
  const drawing = handle ? board.selected() : findDrawingAt(board, coordinates, pointer, reach.drawing);
  board.select(drawing?.id ?? null);
  if (!drawing) return false;
  const kind = handle ? 'handle' : board.locked(drawing) ? 'none' : 'move';
  board.drag = {
    kind,
    id: drawing.id,
    handle,
    from: pointer,
    grabbedPoint: coordinates.toData(pointer),
    movedPoints: null,
  };
  return true;
}

function needsOnlyOnePress(tool: ActiveTool): boolean {
  return tool === 'erase' || tool === 'text' || DEF[tool].pts === 1;
}

function pressWithActiveTool(
  board: DrawingBoard,
  coordinates: DrawingCoordinates,
  tool: ActiveTool,
  pointer: Point,
  reach: typeof MOUSE_REACH,
): void {
  if (tool === 'erase') eraseDrawingAt(board, coordinates, pointer, reach.eraser);
  else startDrawing(board, coordinates, tool, pointer);
}

export function handlePointerDown(board: DrawingBoard, pointer: Point, isTouch: boolean): boolean {
  const coordinates = board.view();
  if (!coordinates) return false;
  board.host.activate();
  if (!isInBox(pointer, coordinates.plot)) return false;
  const reach = isTouch ? FINGER_REACH : MOUSE_REACH;
  if (!board.tool) return !flag('hide') && selectAndGrabDrawingAt(board, coordinates, pointer, reach);
  // A second finger may follow and make this a pinch, so the tool is used only when the finger lifts.
  if (isTouch && needsOnlyOnePress(board.tool)) board.pendingTap = pointer;
  else pressWithActiveTool(board, coordinates, board.tool, pointer, reach);
  board.chart.draw();
  return true;
}

/**
 * Ends the press because a second finger has turned it into a pinch. A drawing that was only just begun is discarded.
 */
export function handlePinchStart(board: DrawingBoard, pointer: Point): void {
  board.pendingTap = null;
  if (board.drag) handlePointerUp(board, pointer, true);
  else if (board.draft && !board.draft.armed) board.draft = null;
  board.chart.draw();
}

export function handlePointerMove(board: DrawingBoard, pointer: Point): void {
  const coordinates = board.view();
  if (board.pendingTap) board.pendingTap = pointer;
  else if (coordinates && board.draft) moveDraftPoint(board.draft, coordinates, pointer);
  else if (coordinates && board.drag) dragDrawingTo(board, board.drag, coordinates, pointer);
  else return;
  board.chart.draw();
}

/**
 * Finishes a press. `cancelled`: the system has ended the touch. What was dragged is stored, but the touch doesn't
 * count as a tap.
 */
export function handlePointerUp(board: DrawingBoard, pointer: Point, cancelled = false): void {
  const { draft, drag, pendingTap, tool } = board;
  const coordinates = board.view();
  if (pendingTap) {
    board.pendingTap = null;
    if (coordinates && tool && !cancelled) pressWithActiveTool(board, coordinates, tool, pointer, FINGER_REACH);
    board.chart.draw();
  } else if (drag) {
    const wasTap = !finishDrawingDrag(board, drag) && !cancelled;
    if (wasTap && isDoubleTap(board, drag.id)) openDrawingSettings(board, drag.id);
  } else if (draft) {
    const barelyBegun = !draft.armed && !draft.moved && !draft.pts;
    if (!coordinates || (cancelled && barelyBegun)) board.draft = null;
    else if (!(cancelled && draft.armed)) finishDraftPoint(board, draft, coordinates, pointer);
    board.chart.draw();
  }
}

/** Returns the coordinates if the mouse can select a drawing at this position, and null otherwise. */
function getCoordinatesIfSelectable(board: DrawingBoard, pointer: Point | null): DrawingCoordinates | null {
  const coordinates = board.view();
  return coordinates && pointer && !board.tool && !flag('hide') && isInBox(pointer, coordinates.plot)
    ? coordinates
    : null;
}

function findTargetUnderMouse(
  board: DrawingBoard,
  pointer: Point | null,
): { id: string | null; cursor: string | null } {
  const coordinates = getCoordinatesIfSelectable(board, pointer);
  if (!coordinates || !pointer) return { id: null, cursor: null };
  if (findHandleAt(board, coordinates, pointer, HOVERED_HANDLE_REACH)) return { id: board.sel, cursor: 'move' };
  const id = findDrawingAt(board, coordinates, pointer, MOUSE_REACH.drawing)?.id ?? null;
  return { id, cursor: id && 'pointer' };
}

/** Highlights the drawing under the mouse and returns the CSS cursor. Null leaves the cursor to the chart. */
export function handlePointerHover(board: DrawingBoard, pointer: Point | null): string | null {
  const { id, cursor } = findTargetUnderMouse(board, pointer);
  if (id !== board.hover) board.chart.draw();
  board.hover = id;
  if (!pointer || !board.tool) return cursor;
  if (board.draft?.armed) handlePointerMove(board, pointer);
  return board.tool === 'erase' ? 'cell' : 'crosshair';
}

function selectDrawingAt(board: DrawingBoard, pointer: Point): string | null {
  const coordinates = getCoordinatesIfSelectable(board, pointer);
  const found = coordinates && findDrawingAt(board, coordinates, pointer, MOUSE_REACH.drawing);
  if (found) board.select(found.id);
  return found?.id ?? null;
}

export function handleDoubleClick(board: DrawingBoard, pointer: Point): boolean {
  const id = selectDrawingAt(board, pointer);
  if (id) openDrawingSettings(board, id);
  return id !== null;
}

export function handleRightClick(board: DrawingBoard, pointer: Point): boolean {
  return board.tool ? board.cancel() : selectDrawingAt(board, pointer) !== null;
}
