/**
 * Price alerts on drawings: the user is notified when the price crosses the drawing. The alerts module stores and
 * checks the rules.
 */
import { saveDiaryNow } from '../../../app/save';
import { T } from '../../../foundation/i18n';
import { QZ } from '../../../foundation/qz';
import { toast } from '../../../foundation/ui/toasts';
import { type Drawing, getDrawingEnds, type ToolId } from '../tools/drawing';
import { DRAWING_TOOLS } from '../tools/drawing-tools';
import type { DrawingEditor } from './drawing-editor';
import { addHorizontalLine } from './edit-drawings';

export function canDrawingHaveAlert(toolId: ToolId): boolean {
  return DRAWING_TOOLS[toolId].getAlertTimeRange !== undefined;
}

/** Returns the drawing's alert rule, or null if there is none or if it is disabled. */
export function getEnabledDrawingAlert(editor: DrawingEditor, id: string): object | null {
  const rule = QZ.alerts?.drawAlertOf(editor.key, id);
  return rule?.enabled ? rule : null;
}

function addDrawingAlert(editor: DrawingEditor, { id, type }: Drawing): void {
  QZ.alerts?.addDrawAlert(editor.key, id, { title: editor.host.title, name: DRAWING_TOOLS[type].name });
  editor.show();
}

/**
 * Saves the diary and then confirms the new alert. If the drawing ends in the past, warns instead that the alert can't
 * fire until the drawing is extended.
 */
export function saveAndConfirmDrawingAlert(drawing: Drawing): void {
  const [, until = Infinity] = DRAWING_TOOLS[drawing.type].getAlertTimeRange?.(...getDrawingEnds(drawing)) ?? [];
  if (until >= Date.now()) return void saveDiaryNow(T('Оповещение: когда цена пересечёт рисунок'));
  toast(T('Рисунок заканчивается в прошлом: оповещение не сработает, пока вы его не продлите'), 'alert', 5000);
}

export function toggleDrawingAlert(editor: DrawingEditor, id: string): void {
  const drawing = editor.find(id);
  if (!drawing) return;
  if (!canDrawingHaveAlert(drawing.type))
    return toast(T('Оповещение можно поставить на линию, луч, уровень или канал'));
  if (getEnabledDrawingAlert(editor, id)) {
    QZ.alerts?.removeDrawAlerts(editor.key, [id]);
    toast(T('Оповещение по рисунку выключено'));
    editor.show();
  } else {
    addDrawingAlert(editor, drawing);
    saveAndConfirmDrawingAlert(drawing);
  }
}

export function addHorizontalLineWithAlert(editor: DrawingEditor, price: number): Drawing | null {
  const line = addHorizontalLine(editor, price);
  if (line) addDrawingAlert(editor, line);
  return line;
}
