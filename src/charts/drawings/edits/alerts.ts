/** The alert that a drawing carries: a word when the price crosses it. The rules themselves are the alerts module's. */
import { saveImmediately } from '../../../app/save';
import { T } from '../../../foundation/i18n';
import { QZ } from '../../../foundation/qz';
import { toast } from '../../../foundation/ui/toasts';
import { type Drawing, ends, type ToolId } from '../tools/drawing';
import { DEF } from '../tools/tools';
import type { DrawingBoard } from './drawing-board';
import { addLine } from './edits';

export function supportsAlert(type: ToolId): boolean {
  return DEF[type].lasts !== undefined;
}

/** Its rule, while that is switched on. */
export function alertOf(board: DrawingBoard, id: string): object | null {
  const rule = QZ.alerts?.drawAlertOf(board.key, id);
  return rule?.enabled ? rule : null;
}

function switchOn(board: DrawingBoard, { id, type }: Drawing): void {
  QZ.alerts?.addDrawAlert(board.key, id, { title: board.host.title, name: DEF[type].name });
  board.show();
}

/** An alert on what has ended is kept all the same: the drawing may be drawn out. */
export function toastAlertAdded(drawing: Drawing): void {
  const [, until = Infinity] = DEF[drawing.type].lasts?.(...ends(drawing)) ?? [];
  if (until >= Date.now()) return void saveImmediately(T('Оповещение: когда цена пересечёт рисунок'));
  toast(T('Рисунок заканчивается в прошлом: оповещение не сработает, пока вы его не продлите'), 'alert', 5000);
}

export function toggleAlert(board: DrawingBoard, id: string): void {
  const drawing = board.find(id);
  if (!drawing) return;
  if (!supportsAlert(drawing.type)) return toast(T('Оповещение можно поставить на линию, луч, уровень или канал'));
  if (alertOf(board, id)) {
    QZ.alerts?.removeDrawAlerts(board.key, [id]);
    toast(T('Оповещение по рисунку выключено'));
    board.show();
  } else {
    switchOn(board, drawing);
    toastAlertAdded(drawing);
  }
}

export function addLevelAlert(board: DrawingBoard, price: number): Drawing | null {
  const level = addLine(board, price);
  if (level) switchOn(board, level);
  return level;
}
