/** The changes that the user can make to the drawings of a chart. Each can be undone in one step. */
import { deepCopy, uid } from '../../../foundation/helpers';
import { T } from '../../../foundation/i18n';
import { QZ } from '../../../foundation/qz';
import { haptic } from '../../../foundation/ui/elements';
import { askText } from '../../../foundation/ui/sheets/dialogs';
import { hint, toast } from '../../../foundation/ui/toasts';
import { flag } from '../../model/settings';
import { TRADINGVIEW } from '../../../market/archive/instruments';
import { saveLastStyle, getLastStyle } from '../store/last-styles';
import { checked } from '../store/patches';
import { drawings } from '../store/store';
import { cleanLabelText, type Drawing, type DrawingPatch, pickPoints, type Sketch } from '../tools/drawing';
import { STYLE_FIELDS } from '../tools/style';
import { shiftDrawing } from '../tools/tools';
import type { DrawingBoard } from './drawing-board';

/** Marks the prices of a share's drawing as current, so that only later share splits adjust them. */
function placed({ key }: DrawingBoard, { asSet: _, setAt: __, units: ___, ...drawing }: Drawing): Drawing {
  return key.startsWith(`${TRADINGVIEW}:`) ? { ...drawing, setAt: Date.now() } : drawing;
}

function keep(board: DrawingBoard, drawing: Drawing): Drawing {
  board.history.change([{ id: drawing.id, drawing }]);
  board.show();
  return drawing;
}

export function add(board: DrawingBoard, sketch: Sketch): Drawing {
  const drawing = keep(board, placed(board, { ...sketch, ...getLastStyle(sketch.type), id: uid() }));
  haptic();
  if (flag('keep')) board.select(null);
  else {
    board.setTool(null);
    board.select(drawing.id);
  }
  return drawing;
}

/** Adds a horizontal line at a price. */
export function addLine(board: DrawingBoard, price: number): Drawing | null {
  const last = board.chart.points().at(-1);
  return last && price > 0 && Number.isFinite(price) ? add(board, { type: 'hline', a: { t: last.t, v: price } }) : null;
}

/** Removes drawings together with their alerts. Undoing brings back the drawings, but not the alerts. */
function drop(board: DrawingBoard, ids: string[]): void {
  if (ids.length === 0) return;
  board.history.change(ids.map((id) => ({ id, drawing: null })));
  QZ.alerts?.removeDrawAlerts(board.key, ids);
  board.show();
}

export function remove(board: DrawingBoard, id: string): void {
  if (!board.find(id)) return;
  drop(board, [id]);
  haptic();
}

export function clear(board: DrawingBoard): void {
  board.cancelGesture();
  const ids = drawings(board.key).map(({ id }) => id);
  drop(board, ids);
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
  if (!undoOrRedo(board, direction)) hint(direction === 'undo' ? T('Отменять нечего') : T('Повторять нечего'));
}

/**
 * Adds a copy of a drawing. If the original is on the same chart, the copy is shifted by two candles and a little down.
 */
export function paste(board: DrawingBoard, original: Drawing | null): Drawing | null {
  if (!original) return null;
  const { lock: _, ...copy } = deepCopy(original);
  const coordinates = board.find(original.id) && board.view();
  const shiftedPoints =
    coordinates && shiftDrawing(copy, 2, -0.04 * (coordinates.layout.hi - coordinates.layout.lo), coordinates);
  const pasted = keep(board, placed(board, { ...copy, ...shiftedPoints, id: uid() }));
  board.select(pasted.id);
  return pasted;
}

export function duplicate(board: DrawingBoard, id: string | null): void {
  paste(board, board.find(id));
}

/**
 * Changes a drawing without checking the new values. A new style is also stored as the default of the drawing's tool.
 */
export function restyle(board: DrawingBoard, id: string, patch: DrawingPatch): void {
  const old = board.find(id);
  if (!old) return;
  const drawing = { ...old, ...patch };
  if (STYLE_FIELDS.some((field) => patch[field] !== undefined)) saveLastStyle(drawing);
  keep(board, Object.keys(pickPoints(patch)).length > 0 ? placed(board, drawing) : drawing);
}

/** Changes a drawing if all new values are valid; otherwise changes nothing and returns false. */
export function updateDrawing(board: DrawingBoard, id: string, unchecked: DrawingPatch | null): boolean {
  const drawing = board.find(id);
  const patch = drawing && unchecked && checked(drawing, unchecked, board.locked(drawing));
  if (patch) restyle(board, id, patch);
  return Boolean(patch);
}

/** Asks the user for a label. Returns null if none was entered. */
export async function askForLabel(): Promise<string | null> {
  const answer = await askText(T('Текст на графике'), T('Подпись'));
  if (answer === null) return null;
  const text = cleanLabelText(answer);
  if (!text) toast(T('Введите текст'), 'err');
  return text || null;
}
