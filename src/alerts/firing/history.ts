/** What has fired, newest first, and the number on the bell. */
import { updateBell } from '../../app/frame/bell';
import { save, saveImmediately } from '../../app/save';
import type { AlertLogEntry, StoredAlertRule, AlertType } from '../../diary/document/alert-records';
import { engine } from '../../diary/engine';
import { uid } from '../../foundation/helpers';
import { isoDate } from '../../foundation/time/days';
import { hashText } from '../rules/hash';
import { ruleOf } from '../rules/list';
import { myMoves } from '../rules/my-moves';

const MOST = 100;

export function log(): AlertLogEntry[] {
  const doc = engine.get();
  return doc ? ((doc.alertLog ??= []) as AlertLogEntry[]) : [];
}

/** These fire again on the same day. */
const ANY_TIME = new Set<AlertType>(['jump', 'draw', 'liq']);

/** Each device looks for them by itself, minutes apart. Their text names what has happened. */
const EVENTS = new Set<AlertType>(['mkDiff', 'mkEtf']);

type News = Omit<AlertLogEntry, 'id' | 'read'>;

/**
 * Several devices fire a rule moments apart, or while one of them sleeps. They name it alike, by its event, its day or after
 * the firing before, so that it stands in the history once. Asked before the rule notes that it has fired. Null: it does so
 * already.
 */
function nameOf({ id, type, repeat, lastFired = 0 }: StoredAlertRule, { t, body }: News): string | null {
  const taken = new Set(log().map((entry) => entry.id));
  const day = isoDate(new Date(t));
  if (EVENTS.has(type)) {
    const event = `${id}-${hashText(day.slice(0, 4) + body).toString(36)}`;
    return taken.has(event) ? null : event;
  }
  let name = `${id}-${repeat === 'once' || ANY_TIME.has(type) ? lastFired.toString(36) : day}`;
  while (taken.has(name)) name += '+';
  return name;
}

/** Answers whether it is news. The host's job may tell of a rule that is gone. */
export function addToAlertHistory(rule: StoredAlertRule | null, entry: News): boolean {
  const id = rule ? nameOf(rule, entry) : uid();
  if (id === null) return false;
  log().unshift({ id, ...entry, read: false });
  log().splice(MOST);
  return true;
}

/** Whether it tells of a sharp move. */
export function isVol({ vol, alert }: Pick<AlertLogEntry, 'vol' | 'alert'>): boolean {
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
  void saveImmediately();
  updateBell();
}
