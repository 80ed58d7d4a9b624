/** What a person does to the drawings of a chart. Each is one step of its history. */
import { deepCopy, uid } from '../../../foundation/helpers';
import { T } from '../../../foundation/i18n';
import { QZ } from '../../../foundation/qz';
import { haptic } from '../../../foundation/ui/elements';
import { askText } from '../../../foundation/ui/sheets/dialogs';
import { hint, toast } from '../../../foundation/ui/toasts';
import { flag } from '../../model/settings';
import { TRADINGVIEW } from '../../../market/archive/instruments';
import { keepLook, lastLook } from '../store/last-looks';
import { checked } from '../store/patches';
import { drawings } from '../store/store';
import { cleanText, type Drawing, type Patch, pointsOf, type Sketch } from '../tools/drawing';
import { LOOK_FIELDS } from '../tools/look';
import { shifted } from '../tools/tools';
import type { Board } from './board';

/** Its prices are those of now: only a later split changes them. */
function placed({ key }: Board, { asSet: _, setAt: __, units: ___, ...drawing }: Drawing): Drawing {
  return key.startsWith(`${TRADINGVIEW}:`) ? { ...drawing, setAt: Date.now() } : drawing;
}

function keep(board: Board, drawing: Drawing): Drawing {
  board.history.change([{ id: drawing.id, drawing }]);
  board.show();
  return drawing;
}

export function add(board: Board, sketch: Sketch): Drawing {
  const drawing = keep(board, placed(board, { ...sketch, ...lastLook(sketch.type), id: uid() }));
  haptic();
  if (flag('keep')) board.select(null);
  else {
    board.setTool(null);
    board.select(drawing.id);
  }
  return drawing;
}

/** A level at a price, on the last candle. */
export function addLine(board: Board, price: number): Drawing | null {
  const last = board.chart.points().at(-1);
  return last && price > 0 && Number.isFinite(price) ? add(board, { type: 'hline', a: { t: last.t, v: price } }) : null;
}

/** Their alerts go with them, and no undo brings those back. */
function drop(board: Board, ids: string[]): void {
  if (ids.length === 0) return;
  board.history.change(ids.map((id) => ({ id, drawing: null })));
  QZ.alerts?.removeDrawAlerts(board.key, ids);
  board.show();
}

export function remove(board: Board, id: string): void {
  if (!board.find(id)) return;
  drop(board, [id]);
  haptic();
}

export function clear(board: Board): void {
  board.dropGesture();
  const ids = drawings(board.key).map(({ id }) => id);
  drop(board, ids);
}

/** False when there is nothing to go to. */
export function undoOrRedo(board: Board, way: 'undo' | 'redo'): boolean {
  if (!board.history.go(way)) return false;
  board.dropGesture();
  board.select(null);
  board.show();
  return true;
}

/** The same for a button or a key, which says so when there is nothing. */
export function undoOrRedoWithHint(board: Board, way: 'undo' | 'redo'): void {
  if (!undoOrRedo(board, way)) hint(way === 'undo' ? T('Отменять нечего') : T('Повторять нечего'));
}

/** Where its original stands on this chart, the copy steps aside: two candles on and a little down. */
export function paste(board: Board, original: Drawing | null): Drawing | null {
  if (!original) return null;
  const { lock: _, ...copy } = deepCopy(original);
  const view = board.find(original.id) && board.view();
  const aside = view && shifted(copy, 2, -0.04 * (view.layout.hi - view.layout.lo), view);
  const pasted = keep(board, placed(board, { ...copy, ...aside, id: uid() }));
  board.select(pasted.id);
  return pasted;
}

export function duplicate(board: Board, id: string | null): void {
  paste(board, board.find(id));
}

/** Unchecked. A new look is also the next one of its tool. */
export function restyle(board: Board, id: string, patch: Patch): void {
  const old = board.find(id);
  if (!old) return;
  const drawing = { ...old, ...patch };
  if (LOOK_FIELDS.some((field) => patch[field] !== undefined)) keepLook(drawing);
  keep(board, Object.keys(pointsOf(patch)).length > 0 ? placed(board, drawing) : drawing);
}

/** False, and no change, when any of the patch is wrong. */
export function updateDrawing(board: Board, id: string, given: Patch | null): boolean {
  const drawing = board.find(id);
  const patch = drawing && given && checked(drawing, given, board.locked(drawing));
  if (patch) restyle(board, id, patch);
  return Boolean(patch);
}

/** Null when none was given. */
export async function askLabel(): Promise<string | null> {
  const answer = await askText(T('Текст на графике'), T('Подпись'));
  if (answer === null) return null;
  const text = cleanText(answer);
  if (!text) toast(T('Введите текст'), 'err');
  return text || null;
}
