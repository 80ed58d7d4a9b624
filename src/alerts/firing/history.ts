/** What has fired, newest first, and the number on the bell. */
import { updateBell } from '../../app/frame/bell';
import { save, saveChange } from '../../app/save';
import type { LogEntry } from '../../diary/document/alert-records';
import { engine } from '../../diary/engine';
import { uid } from '../../foundation/helpers';
import { ruleOf } from '../rules/list';
import { myMoves } from '../rules/my-moves';

const MOST = 100;

export function log(): LogEntry[] {
  const doc = engine.get();
  return doc ? ((doc.alertLog ??= []) as LogEntry[]) : [];
}

export function addEntry(entry: Omit<LogEntry, 'id' | 'read'>): void {
  log().unshift({ id: uid(), ...entry, read: false });
  log().splice(MOST);
}

/** Whether it tells of a sharp move. */
export function isVol({ vol, alert }: Pick<LogEntry, 'vol' | 'alert'>): boolean {
  if (vol !== undefined || !alert) return Boolean(vol);
  const rule = ruleOf(alert);
  if (rule) return rule.type === 'jump' || rule.type === 'myMoves';
  const setting = myMoves();
  return setting !== null && alert.startsWith(`${setting.id}_`);
}

export function unread(): number {
  return log().filter((entry) => !entry.read && !isVol(entry)).length;
}

export function markRead(): void {
  if (log().every(({ read }) => read)) return;
  for (const entry of log()) entry.read = true;
  save();
  updateBell();
}

export function clearLog(): void {
  log().splice(0);
  void saveChange();
  updateBell();
}
