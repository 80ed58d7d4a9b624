/** The changes that the user can make to the drawings of a chart. Each can be undone in one step. */
import { deepCopy, createUniqueId } from '../../../foundation/helpers';
import { T } from '../../../foundation/i18n';
import { QZ } from '../../../foundation/qz';
import { vibrate } from '../../../foundation/ui/elements';
import { askText } from '../../../foundation/ui/sheets/dialogs';
import { showHintToast, toast } from '../../../foundation/ui/toasts';
import { isDrawingToolbarOptionOn } from '../../model/chart-settings';
import { TRADINGVIEW } from '../../../market/archive/instruments';
import { setLastStyleOfTool, getLastStyleOfTool } from '../store/last-styles';
import { copyDrawingPatchIfValid } from '../store/validate-drawing-patch';
import { listDrawings } from '../store/drawing-store';
import {
  normalizeDrawingText,
  type Drawing,
  type DrawingPatch,
  pickDrawingPoints,
  type DrawingSketch,
} from '../tools/drawing';
import { STYLE_FIELDS } from '../tools/drawing-style';
import { getShiftedDrawingPoints } from '../tools/drawing-tools';
import type { DrawingEditor } from './drawing-editor';

/**
 * Stores the current time in a drawing on a TradingView chart. The drawing's prices are then adjusted only for share
 * splits after this time.
 */
function withCurrentUnits({ key }: DrawingEditor, { asSet: _, setAt: __, units: ___, ...drawing }: Drawing): Drawing {
  return key.startsWith(`${TRADINGVIEW}:`) ? { ...drawing, setAt: Date.now() } : drawing;
}

function saveDrawing(editor: DrawingEditor, drawing: Drawing): Drawing {
  editor.history.applyNew([{ id: drawing.id, drawing }]);
  editor.show();
  return drawing;
}

export function addDrawing(editor: DrawingEditor, sketch: DrawingSketch): Drawing {
  const drawing = saveDrawing(
    editor,
    withCurrentUnits(editor, { ...sketch, ...getLastStyleOfTool(sketch.type), id: createUniqueId() }),
  );
  vibrate();
  if (isDrawingToolbarOptionOn('keep')) editor.select(null);
  else {
    editor.setTool(null);
    editor.select(drawing.id);
  }
  return drawing;
}

export function addHorizontalLine(editor: DrawingEditor, price: number): Drawing | null {
  const last = editor.chart.points().at(-1);
  return last && price > 0 && Number.isFinite(price)
    ? addDrawing(editor, { type: 'hline', a: { t: last.t, v: price } })
    : null;
}

/** Removes drawings together with their alerts. Undoing brings back the drawings, but not the alerts. */
function removeWithAlerts(editor: DrawingEditor, ids: string[]): void {
  if (ids.length === 0) return;
  editor.history.applyNew(ids.map((id) => ({ id, drawing: null })));
  QZ.alerts?.removeDrawAlerts(editor.key, ids);
  editor.show();
}

export function removeDrawing(editor: DrawingEditor, id: string): void {
  if (!editor.find(id)) return;
  removeWithAlerts(editor, [id]);
  vibrate();
}

export function removeAllDrawings(editor: DrawingEditor): void {
  editor.cancelGesture();
  const ids = listDrawings(editor.key).map(({ id }) => id);
  removeWithAlerts(editor, ids);
}

/** Returns false if there is nothing to undo or redo. */
export function undoOrRedo(editor: DrawingEditor, direction: 'undo' | 'redo'): boolean {
  if (!editor.history.go(direction)) return false;
  editor.cancelGesture();
  editor.select(null);
  editor.show();
  return true;
}

export function undoOrRedoOrShowHint(editor: DrawingEditor, direction: 'undo' | 'redo'): void {
  if (!undoOrRedo(editor, direction))
    showHintToast(direction === 'undo' ? T('Отменять нечего') : T('Повторять нечего'));
}

/**
 * Adds a copy of a drawing and selects it. If the original still exists on the same instrument, the copy is shifted by
 * two candles and a little down. Returns null if there is no original.
 */
export function pasteDrawing(editor: DrawingEditor, original: Drawing | null): Drawing | null {
  if (!original) return null;
  const { lock: _, ...copy } = deepCopy(original);
  const coordinates = editor.find(original.id) && editor.view();
  const shiftedPoints =
    coordinates &&
    getShiftedDrawingPoints(copy, 2, -0.04 * (coordinates.layout.hi - coordinates.layout.lo), coordinates);
  const pasted = saveDrawing(editor, withCurrentUnits(editor, { ...copy, ...shiftedPoints, id: createUniqueId() }));
  editor.select(pasted.id);
  return pasted;
}

export function duplicateDrawing(editor: DrawingEditor, id: string | null): void {
  pasteDrawing(editor, editor.find(id));
}

/**
 * Changes a drawing without checking the new values. A new style is also stored as the default of the drawing's tool.
 */
export function applyDrawingPatch(editor: DrawingEditor, id: string, patch: DrawingPatch): void {
  const old = editor.find(id);
  if (!old) return;
  const drawing = { ...old, ...patch };
  if (STYLE_FIELDS.some((field) => patch[field] !== undefined)) setLastStyleOfTool(drawing);
  saveDrawing(editor, Object.keys(pickDrawingPoints(patch)).length > 0 ? withCurrentUnits(editor, drawing) : drawing);
}

/** Changes a drawing if all new values are valid; otherwise changes nothing and returns false. */
export function applyDrawingPatchIfValid(
  editor: DrawingEditor,
  id: string,
  requestedPatch: DrawingPatch | null,
): boolean {
  const drawing = editor.find(id);
  const patch = drawing && requestedPatch && copyDrawingPatchIfValid(drawing, requestedPatch, editor.locked(drawing));
  if (patch) applyDrawingPatch(editor, id, patch);
  return Boolean(patch);
}

/** Asks the user for the text of a text drawing. Returns null if none was entered. */
export async function askForDrawingText(): Promise<string | null> {
  const answer = await askText(T('Текст на графике'), T('Подпись'));
  if (answer === null) return null;
  const text = normalizeDrawingText(answer);
  if (!text) toast(T('Введите текст'), 'err');
  return text || null;
}
