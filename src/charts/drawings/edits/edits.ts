/** What a person does to the drawings of a chart. Each is one step of its history. */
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

/** Its prices are those of now: only a later split changes them. */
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

/** A level at a price, on the last candle. */
export function addLine(board: DrawingBoard, price: number): Drawing | null {
  const last = board.chart.points().at(-1);
  return last && price > 0 && Number.isFinite(price) ? add(board, { type: 'hline', a: { t: last.t, v: price } }) : null;
}

/** Their alerts go with them, and no undo brings those back. */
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

/** False when there is nothing to go to. */
export function undoOrRedo(board: DrawingBoard, way: 'undo' | 'redo'): boolean {
  if (!board.history.go(way)) return false;
  board.cancelGesture();
  board.select(null);
  board.show();
  return true;
}

/** The same for a button or a key, which says so when there is nothing. */
export function undoOrRedoWithHint(board: DrawingBoard, way: 'undo' | 'redo'): void {
  if (!undoOrRedo(board, way)) hint(way === 'undo' ? T('Отменять нечего') : T('Повторять нечего'));
}

/** Where its original stands on this chart, the copy steps aside: two candles on and a little down. */
export function paste(board: DrawingBoard, original: Drawing | null): Drawing | null {
  if (!original) return null;
  const { lock: _, ...copy } = deepCopy(original);
  const view = board.find(original.id) && board.view();
  const aside = view && shiftDrawing(copy, 2, -0.04 * (view.layout.hi - view.layout.lo), view);
  const pasted = keep(board, placed(board, { ...copy, ...aside, id: uid() }));
  board.select(pasted.id);
  return pasted;
}

export function duplicate(board: DrawingBoard, id: string | null): void {
  paste(board, board.find(id));
}

/** Unchecked. A new look is also the next one of its tool. */
export function restyle(board: DrawingBoard, id: string, patch: DrawingPatch): void {
  const old = board.find(id);
  if (!old) return;
  const drawing = { ...old, ...patch };
  if (STYLE_FIELDS.some((field) => patch[field] !== undefined)) saveLastStyle(drawing);
  keep(board, Object.keys(pickPoints(patch)).length > 0 ? placed(board, drawing) : drawing);
}

/** False, and no change, when any of the patch is wrong. */
export function updateDrawing(board: DrawingBoard, id: string, given: DrawingPatch | null): boolean {
  const drawing = board.find(id);
  const patch = drawing && given && checked(drawing, given, board.locked(drawing));
  if (patch) restyle(board, id, patch);
  return Boolean(patch);
}

/** Null when none was given. */
export async function askForLabel(): Promise<string | null> {
  const answer = await askText(T('Текст на графике'), T('Подпись'));
  if (answer === null) return null;
  const text = cleanLabelText(answer);
  if (!text) toast(T('Введите текст'), 'err');
  return text || null;
}
