/** Imports the alerts that the native host's background job has sent while the app was closed. */
import { save, saveImmediately } from '../../app/save';
import type { NotificationText } from '../../diary/document/alert-records';
import { engine } from '../../diary/engine';
import { native } from '../../foundation/native';
import { parseJson } from '../../foundation/storage/parse-json';
import { isRecord } from '../../foundation/type-guards';
import { markRuleFired } from '../firing/fire';
import { addToAlertHistory, isVol, log } from '../firing/history';
import { active } from '../rules/my-moves';
import { WATCH_OFF_FILE } from './watch';

const FIRED = 'alerts-fired.json';

/** The text of the last imported report. The host may fail to delete the file, and it must not be imported twice. */
let taken: string | null = null;

export function readHostFile(fileName: string): string | null {
  const text = native.sync('readFile', fileName);
  return typeof text === 'string' ? text : null;
}

type Firing = NotificationText & { alert: string | null; t: number };

function firingIn({ id, t, title, body }: Record<string, unknown>): Firing {
  return {
    alert: id ? String(id) : null,
    t: Number(t) || Date.now(),
    title: String(title ?? ''),
    body: String(body ?? ''),
  };
}

function takeOver(firing: Firing): void {
  const rule = active().find((one) => one.id === firing.alert);
  addToAlertHistory(rule ?? null, { ...firing, bg: true, vol: isVol(firing) });
  if (rule) markRuleFired(rule, Math.max(firing.t, rule.lastFired ?? 0));
}

/** Whether the firing was imported before, from an earlier report or from a shorter version of this one. */
function isKnown({ alert, t, title }: Firing): boolean {
  return log().some((entry) => entry.bg && entry.t === t && entry.alert === alert && entry.title === title);
}

/**
 * If the host can't delete the file, it is emptied. Otherwise its alerts would be imported again once the history no
 * longer has them.
 */
function drop(): void {
  native.sync('deleteFile', FIRED);
  if (readHostFile(FIRED)) native.sync('writeFile', FIRED, '[]');
}

export function pullNative(): void {
  const settings = engine.get()?.settings;
  if (!native.available || !settings) return;
  if (settings.alertWatch2 && readHostFile(WATCH_OFF_FILE) !== null) {
    settings.alertWatch2 = false;
    save();
  }
  // A report that can't be parsed may still be in writing. It is read again next time.
  const text = readHostFile(FIRED);
  const report = parseJson<unknown>(text);
  if (report === null || text === taken) return;
  drop();
  taken = text;
  if (!Array.isArray(report)) return;
  const firings = report.filter(isRecord).map(firingIn);
  for (const firing of firings) if (!isKnown(firing)) takeOver(firing);
  void saveImmediately();
}
