/**
 * Price alerts on drawings: the user is notified when the price crosses the drawing. The alerts module stores and
 * checks the rules.
 */
import { saveImmediately } from '../../../app/save';
import { T } from '../../../foundation/i18n';
import { QZ } from '../../../foundation/qz';
import { toast } from '../../../foundation/ui/toasts';
import { type Drawing, getDrawingEnds, type ToolId } from '../tools/drawing';
import { DEF } from '../tools/drawing-tools';
import type { DrawingBoard } from './drawing-board';
import { addHorizontalLine } from './edit-drawings';

export function supportsAlert(type: ToolId): boolean {
  return DEF[type].getAlertTimeRange !== undefined;
}

/** Returns the drawing's alert rule if it is enabled. */
export function getDrawingAlert(board: DrawingBoard, id: string): object | null {
  const rule = QZ.alerts?.drawAlertOf(board.key, id);
  return rule?.enabled ? rule : null;
}

function addDrawingAlert(board: DrawingBoard, { id, type }: Drawing): void {
  QZ.alerts?.addDrawAlert(board.key, id, { title: board.host.title, name: DEF[type].name });
  board.show();
}

/**
 * Confirms the new alert, or warns that the drawing ends in the past, so that the alert can't fire until the drawing is
 * extended.
 */
export function showAlertAddedToast(drawing: Drawing): void {
  const [, until = Infinity] = DEF[drawing.type].getAlertTimeRange?.(...getDrawingEnds(drawing)) ?? [];
  if (until >= Date.now()) return void saveImmediately(T('Оповещение: когда цена пересечёт рисунок'));
  toast(T('Рисунок заканчивается в прошлом: оповещение не сработает, пока вы его не продлите'), 'alert', 5000);
}

export function toggleDrawingAlert(board: DrawingBoard, id: string): void {
  const drawing = board.find(id);
  if (!drawing) return;
  if (!supportsAlert(drawing.type)) return toast(T('Оповещение можно поставить на линию, луч, уровень или канал'));
  if (getDrawingAlert(board, id)) {
    QZ.alerts?.removeDrawAlerts(board.key, [id]);
    toast(T('Оповещение по рисунку выключено'));
    board.show();
  } else {
    addDrawingAlert(board, drawing);
    showAlertAddedToast(drawing);
  }
}

export function addLevelWithAlert(board: DrawingBoard, price: number): Drawing | null {
  const level = addHorizontalLine(board, price);
  if (level) addDrawingAlert(board, level);
  return level;
}
