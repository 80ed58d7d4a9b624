/** The changes that the user can make to the drawings of a chart. Each can be undone in one step. */
import { deepCopy, uid } from '../../../foundation/helpers';
import { T } from '../../../foundation/i18n';
import { QZ } from '../../../foundation/qz';
import { haptic } from '../../../foundation/ui/elements';
import { askText } from '../../../foundation/ui/sheets/dialogs';
import { showHint, toast } from '../../../foundation/ui/toasts';
import { flag } from '../../model/chart-settings';
import { TRADINGVIEW } from '../../../market/archive/instruments';
import { saveLastStyleOfTool, getLastStyleOfTool } from '../store/last-styles';
import { checkDrawingPatch } from '../store/check-drawing-patch';
import { drawings } from '../store/drawing-store';
import {
  cleanLabelText,
  type Drawing,
  type DrawingPatch,
  copyDrawingPoints,
  type DrawingSketch,
} from '../tools/drawing';
import { STYLE_FIELDS } from '../tools/drawing-style';
import { shiftDrawing } from '../tools/drawing-tools';
import type { DrawingBoard } from './drawing-board';

/** Marks the prices of a share's drawing as current, so that only later share splits adjust them. */
function withCurrentUnits({ key }: DrawingBoard, { asSet: _, setAt: __, units: ___, ...drawing }: Drawing): Drawing {
  return key.startsWith(`${TRADINGVIEW}:`) ? { ...drawing, setAt: Date.now() } : drawing;
}

function saveDrawing(board: DrawingBoard, drawing: Drawing): Drawing {
  board.history.applyNew([{ id: drawing.id, drawing }]);
  board.show();
  return drawing;
}

export function addDrawing(board: DrawingBoard, sketch: DrawingSketch): Drawing {
  const drawing = saveDrawing(
    board,
    withCurrentUnits(board, { ...sketch, ...getLastStyleOfTool(sketch.type), id: uid() }),
  );
  haptic();
  if (flag('keep')) board.select(null);
  else {
    board.setTool(null);
    board.select(drawing.id);
  }
  return drawing;
}

export function addHorizontalLine(board: DrawingBoard, price: number): Drawing | null {
  const last = board.chart.points().at(-1);
  return last && price > 0 && Number.isFinite(price)
    ? addDrawing(board, { type: 'hline', a: { t: last.t, v: price } })
    : null;
}

/** Removes drawings together with their alerts. Undoing brings back the drawings, but not the alerts. */
function removeWithAlerts(board: DrawingBoard, ids: string[]): void {
  if (ids.length === 0) return;
  board.history.applyNew(ids.map((id) => ({ id, drawing: null })));
  QZ.alerts?.removeDrawAlerts(board.key, ids);
  board.show();
}

export function removeDrawing(board: DrawingBoard, id: string): void {
  if (!board.find(id)) return;
  removeWithAlerts(board, [id]);
  haptic();
}

export function removeAllDrawings(board: DrawingBoard): void {
  board.cancelGesture();
  const ids = drawings(board.key).map(({ id }) => id);
  removeWithAlerts(board, ids);
}

/** Returns false if there is nothing to undo or redo. */
export function undoOrRedo(board: DrawingBoard, direction: 'undo' | 'redo'): boolean {
  if (!board.history.go(direction)) return false;
  board.cancelGesture();
  board.select(null);
  board.show();
  return true;
}

/** Undoes or redoes a change, and shows a hint if there is nothing to undo or redo. */
export function undoOrRedoWithHint(board: DrawingBoard, direction: 'undo' | 'redo'): void {
  if (!undoOrRedo(board, direction)) showHint(direction === 'undo' ? T('Отменять нечего') : T('Повторять нечего'));
}

/**
 * Adds a copy of a drawing. If the original is on the same chart, the copy is shifted by two candles and a little down.
 */
export function pasteDrawing(board: DrawingBoard, original: Drawing | null): Drawing | null {
  if (!original) return null;
  const { lock: _, ...copy } = deepCopy(original);
  const coordinates = board.find(original.id) && board.view();
  const shiftedPoints =
    coordinates && shiftDrawing(copy, 2, -0.04 * (coordinates.layout.hi - coordinates.layout.lo), coordinates);
  const pasted = saveDrawing(board, withCurrentUnits(board, { ...copy, ...shiftedPoints, id: uid() }));
  board.select(pasted.id);
  return pasted;
}

export function duplicateDrawing(board: DrawingBoard, id: string | null): void {
  pasteDrawing(board, board.find(id));
}

/**
 * Changes a drawing without checking the new values. A new style is also stored as the default of the drawing's tool.
 */
export function applyDrawingPatch(board: DrawingBoard, id: string, patch: DrawingPatch): void {
  const old = board.find(id);
  if (!old) return;
  const drawing = { ...old, ...patch };
  if (STYLE_FIELDS.some((field) => patch[field] !== undefined)) saveLastStyleOfTool(drawing);
  saveDrawing(board, Object.keys(copyDrawingPoints(patch)).length > 0 ? withCurrentUnits(board, drawing) : drawing);
}

/** Changes a drawing if all new values are valid; otherwise changes nothing and returns false. */
export function checkAndApplyPatch(board: DrawingBoard, id: string, unchecked: DrawingPatch | null): boolean {
  const drawing = board.find(id);
  const patch = drawing && unchecked && checkDrawingPatch(drawing, unchecked, board.locked(drawing));
  if (patch) applyDrawingPatch(board, id, patch);
  return Boolean(patch);
}

/** Asks the user for the text of a text drawing. Returns null if none was entered. */
export async function askForLabelText(): Promise<string | null> {
  const answer = await askText(T('Текст на графике'), T('Подпись'));
  if (answer === null) return null;
  const text = cleanLabelText(answer);
  if (!text) toast(T('Введите текст'), 'err');
  return text || null;
}
