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

function erase(board: DrawingBoard, view: DrawingCoordinates, place: Point, reach: number): void {
  const found = findDrawingAt(board, view, place, reach);
  if (found) remove(board, found.id);
  else toast(T('Нажмите на линию, которую нужно стереть'));
}

function grab(board: DrawingBoard, view: DrawingCoordinates, place: Point, reach: typeof MOUSE): boolean {
  const handle = handleAt(board, view, place, reach.handle) ?? undefined;
  const drawing = handle ? board.selected() : findDrawingAt(board, view, place, reach.drawing);
  board.select(drawing?.id ?? null);
  if (!drawing) return false;
  const kind = handle ? 'handle' : board.locked(drawing) ? 'none' : 'move';
  board.drag = { kind, id: drawing.id, handle, from: place, under: view.toData(place), to: null };
  return true;
}

function usesOnePress(tool: ActiveTool): boolean {
  return tool === 'erase' || tool === 'text' || DEF[tool].pts === 1;
}

function useTool(
  board: DrawingBoard,
  view: DrawingCoordinates,
  tool: ActiveTool,
  place: Point,
  reach: typeof MOUSE,
): void {
  if (tool === 'erase') erase(board, view, place, reach.eraser);
  else pressWithTool(board, view, tool, place);
}

export function press(board: DrawingBoard, place: Point, touch: boolean): boolean {
  const view = board.view();
  if (!view) return false;
  board.host.activate();
  if (!isInBox(place, view.plot)) return false;
  const reach = touch ? FINGER : MOUSE;
  if (!board.tool) return !flag('hide') && grab(board, view, place, reach);
  // A second finger may follow and make this a pinch, so the tool is used only when the finger lifts.
  if (touch && usesOnePress(board.tool)) board.tap = place;
  else useTool(board, view, board.tool, place, reach);
  board.chart.draw();
  return true;
}

/** Cancels the new drawing because a second finger has turned the press into a pinch. */
export function cancelPress(board: DrawingBoard, place: Point): void {
  board.tap = null;
  if (board.drag) release(board, place, true);
  else if (board.draft && !board.draft.armed) board.draft = null;
  board.chart.draw();
}

export function move(board: DrawingBoard, place: Point): void {
  const view = board.view();
  if (board.tap) board.tap = place;
  else if (view && board.draft) moveDraftPoint(board.draft, view, place);
  else if (view && board.drag) dragDrawingTo(board, board.drag, view, place);
  else return;
  board.chart.draw();
}

/**
 * Finishes a press. `cancelled`: the system has ended the touch. What was dragged is stored, but the touch doesn't
 * count as a tap.
 */
export function release(board: DrawingBoard, place: Point, cancelled = false): void {
  const { draft, drag, tap, tool } = board;
  const view = board.view();
  if (tap) {
    board.tap = null;
    if (view && tool && !cancelled) useTool(board, view, tool, place, FINGER);
    board.chart.draw();
  } else if (drag) {
    const tapped = !finishDrawingDrag(board, drag) && !cancelled;
    if (tapped && isDoubleTap(board, drag.id)) editDrawing(board, drag.id);
  } else if (draft) {
    const barelyBegun = !draft.armed && !draft.moved && !draft.pts;
    if (!view || (cancelled && barelyBegun)) board.draft = null;
    else if (!(cancelled && draft.armed)) finishDraftPoint(board, draft, view, place);
    board.chart.draw();
  }
}

/** Returns the coordinates if the mouse can select a drawing at this position, and null otherwise. */
function openAt(board: DrawingBoard, place: Point | null): DrawingCoordinates | null {
  const view = board.view();
  return view && place && !board.tool && !flag('hide') && isInBox(place, view.plot) ? view : null;
}

function underMouse(board: DrawingBoard, place: Point | null): { id: string | null; cursor: string | null } {
  const view = openAt(board, place);
  if (!view || !place) return { id: null, cursor: null };
  if (handleAt(board, view, place, HOVERED_HANDLE)) return { id: board.sel, cursor: 'move' };
  const id = findDrawingAt(board, view, place, MOUSE.drawing)?.id ?? null;
  return { id, cursor: id && 'pointer' };
}

/** Highlights the drawing under the mouse and returns the CSS cursor. Null leaves the cursor to the chart. */
export function hover(board: DrawingBoard, place: Point | null): string | null {
  const { id, cursor } = underMouse(board, place);
  if (id !== board.hover) board.chart.draw();
  board.hover = id;
  if (!place || !board.tool) return cursor;
  if (board.draft?.armed) move(board, place);
  return board.tool === 'erase' ? 'cell' : 'crosshair';
}

function pickAt(board: DrawingBoard, place: Point): string | null {
  const view = openAt(board, place);
  const found = view && findDrawingAt(board, view, place, MOUSE.drawing);
  if (found) board.select(found.id);
  return found?.id ?? null;
}

export function handleDoubleClick(board: DrawingBoard, place: Point): boolean {
  const id = pickAt(board, place);
  if (id) editDrawing(board, id);
  return id !== null;
}

export function handleRightClick(board: DrawingBoard, place: Point): boolean {
  return board.tool ? board.cancel() : pickAt(board, place) !== null;
}
