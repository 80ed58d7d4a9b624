/** Handles mouse and touch events for drawings. The chart pans if a press isn't handled here. */
import { T } from '../../../foundation/i18n';
import { toast } from '../../../foundation/ui/toasts';
import { isDrawingToolbarOptionOn } from '../../model/chart-settings';
import type { Point } from '../../model/types';
import type { DrawingEditor, ActiveTool } from '../edits/drawing-editor';
import { removeDrawing } from '../edits/edit-drawings';
import { isInBox } from '../geometry/segments';
import type { DrawingCoordinates } from '../geometry/coordinates';
import { openDrawingSettings } from '../sheets/drawing-settings-sheet';
import { DRAWING_TOOLS } from '../tools/drawing-tools';
import { updateDrawingDrag, finishDrawingDrag, detectDoubleTap } from './drag-drawing';
import { findDrawingAt, findSelectedDrawingHandleAt } from './hit-test';
import { moveDraftPoint, startDrawing, placeDraftPoint } from './create-drawing';

/** How near in pixels the mouse must be to a handle, to a drawing, and to a drawing that the eraser removes. */
const MOUSE_REACH = { handle: 11, drawing: 8, eraser: 12 };
/**
 * How near in pixels a finger must be to a handle, to a drawing, and to a drawing that the eraser removes. A finger is
 * less precise than a mouse.
 */
const FINGER_REACH = { handle: 21, drawing: 18, eraser: 18 };
const HOVERED_HANDLE_REACH = 10;

function eraseDrawingAt(
  editor: DrawingEditor,
  coordinates: DrawingCoordinates,
  pointer: Point,
  maxDistance: number,
): void {
  const found = findDrawingAt(editor, coordinates, pointer, maxDistance);
  if (found) removeDrawing(editor, found.id);
  else toast(T('Нажмите на линию, которую нужно стереть'));
}

function selectAndGrabDrawingAt(
  editor: DrawingEditor,
  coordinates: DrawingCoordinates,
  pointer: Point,
  reach: typeof MOUSE_REACH,
): boolean {
  const handle = findSelectedDrawingHandleAt(editor, coordinates, pointer, reach.handle) ?? undefined;
  const drawing = handle ? editor.selected() : findDrawingAt(editor, coordinates, pointer, reach.drawing);
  editor.select(drawing?.id ?? null);
  if (!drawing) return false;
  const kind = handle ? 'handle' : editor.locked(drawing) ? 'none' : 'move';
  editor.drag = {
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
  return tool === 'erase' || tool === 'text' || DRAWING_TOOLS[tool].pts === 1;
}

function pressWithActiveTool(
  editor: DrawingEditor,
  coordinates: DrawingCoordinates,
  tool: ActiveTool,
  pointer: Point,
  reach: typeof MOUSE_REACH,
): void {
  if (tool === 'erase') eraseDrawingAt(editor, coordinates, pointer, reach.eraser);
  else startDrawing(editor, coordinates, tool, pointer);
}

export function handlePointerDown(editor: DrawingEditor, pointer: Point, isTouch: boolean): boolean {
  const coordinates = editor.view();
  if (!coordinates) return false;
  editor.host.activate();
  if (!isInBox(pointer, coordinates.plot)) return false;
  const reach = isTouch ? FINGER_REACH : MOUSE_REACH;
  if (!editor.tool)
    return !isDrawingToolbarOptionOn('hide') && selectAndGrabDrawingAt(editor, coordinates, pointer, reach);
  // A second finger may follow and make this a pinch, so the tool is used only when the finger lifts.
  if (isTouch && needsOnlyOnePress(editor.tool)) editor.pendingTap = pointer;
  else pressWithActiveTool(editor, coordinates, editor.tool, pointer, reach);
  editor.chart.draw();
  return true;
}

/**
 * Ends the press because a second finger has turned it into a pinch. A drawing that was begun with this press is
 * discarded. A dragged drawing keeps its new position.
 */
export function stopDrawingGestureOnPinch(editor: DrawingEditor, pointer: Point): void {
  editor.pendingTap = null;
  if (editor.drag) handlePointerUp(editor, pointer, true);
  else if (editor.draft && !editor.draft.armed) editor.draft = null;
  editor.chart.draw();
}

export function handlePointerMove(editor: DrawingEditor, pointer: Point): void {
  const coordinates = editor.view();
  if (editor.pendingTap) editor.pendingTap = pointer;
  else if (coordinates && editor.draft) moveDraftPoint(editor.draft, coordinates, pointer);
  else if (coordinates && editor.drag) updateDrawingDrag(editor, editor.drag, coordinates, pointer);
  else return;
  editor.chart.draw();
}

/**
 * Finishes a press. If `wasEndedBySystem` is true, the user hasn't lifted the finger: a dragged drawing keeps its new
 * position, but the touch doesn't count as a tap.
 */
export function handlePointerUp(editor: DrawingEditor, pointer: Point, wasEndedBySystem = false): void {
  const { draft, drag, pendingTap, tool } = editor;
  const coordinates = editor.view();
  if (pendingTap) {
    editor.pendingTap = null;
    if (coordinates && tool && !wasEndedBySystem) pressWithActiveTool(editor, coordinates, tool, pointer, FINGER_REACH);
    editor.chart.draw();
  } else if (drag) {
    const wasTap = !finishDrawingDrag(editor, drag) && !wasEndedBySystem;
    if (wasTap && detectDoubleTap(editor, drag.id)) openDrawingSettings(editor, drag.id);
  } else if (draft) {
    const barelyBegun = !draft.armed && !draft.moved && !draft.pts;
    if (!coordinates || (wasEndedBySystem && barelyBegun)) editor.draft = null;
    else if (!(wasEndedBySystem && draft.armed)) placeDraftPoint(editor, draft, coordinates, pointer);
    editor.chart.draw();
  }
}

/**
 * Returns the chart's coordinates if a drawing can be selected at this position. Returns null outside the plot, while a
 * tool is active and while drawings are hidden.
 */
function getCoordinatesIfSelectable(editor: DrawingEditor, pointer: Point | null): DrawingCoordinates | null {
  const coordinates = editor.view();
  return coordinates &&
    pointer &&
    !editor.tool &&
    !isDrawingToolbarOptionOn('hide') &&
    isInBox(pointer, coordinates.plot)
    ? coordinates
    : null;
}

function findTargetUnderMouse(
  editor: DrawingEditor,
  pointer: Point | null,
): { id: string | null; cursor: string | null } {
  const coordinates = getCoordinatesIfSelectable(editor, pointer);
  if (!coordinates || !pointer) return { id: null, cursor: null };
  if (findSelectedDrawingHandleAt(editor, coordinates, pointer, HOVERED_HANDLE_REACH))
    return { id: editor.sel, cursor: 'move' };
  const id = findDrawingAt(editor, coordinates, pointer, MOUSE_REACH.drawing)?.id ?? null;
  return { id, cursor: id && 'pointer' };
}

/**
 * Highlights the drawing under the mouse and returns the CSS cursor. Null leaves the cursor to the chart. If the user
 * is placing a point of a new drawing, this point follows the mouse.
 */
export function updateHoverAndGetCursor(editor: DrawingEditor, pointer: Point | null): string | null {
  const { id, cursor } = findTargetUnderMouse(editor, pointer);
  if (id !== editor.hover) editor.chart.draw();
  editor.hover = id;
  if (!pointer || !editor.tool) return cursor;
  if (editor.draft?.armed) handlePointerMove(editor, pointer);
  return editor.tool === 'erase' ? 'cell' : 'crosshair';
}

function selectDrawingAt(editor: DrawingEditor, pointer: Point): string | null {
  const coordinates = getCoordinatesIfSelectable(editor, pointer);
  const found = coordinates && findDrawingAt(editor, coordinates, pointer, MOUSE_REACH.drawing);
  if (found) editor.select(found.id);
  return found?.id ?? null;
}

export function handleDoubleClick(editor: DrawingEditor, pointer: Point): boolean {
  const id = selectDrawingAt(editor, pointer);
  if (id) openDrawingSettings(editor, id);
  return id !== null;
}

export function handleRightClick(editor: DrawingEditor, pointer: Point): boolean {
  return editor.tool ? editor.cancel() : selectDrawingAt(editor, pointer) !== null;
}
