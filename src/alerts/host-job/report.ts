/** Takes over what the host's background job did while the app was away. */
import { save, saveChange } from '../../app/save';
import type { Notice } from '../../diary/document/alert-records';
import { engine } from '../../diary/engine';
import { native } from '../../foundation/native';
import { parsed } from '../../foundation/storage/device';
import { isRecord } from '../../foundation/untrusted';
import { noteFired } from '../firing/fire';
import { addEntry, isVol, log } from '../firing/history';
import { active } from '../rules/my-moves';
import { WATCH_OFF } from './watch';

const FIRED = 'alerts-fired.json';

/** The report of before, when the host doesn't delete it. */
let taken: string | null = null;

type Reported = Partial<Notice & { id: string; t: number }>;

export function hostFile(name: string): string | null {
  const text = native.sync('readFile', name);
  return typeof text === 'string' ? text : null;
}

function takeOver({ id, t, title, body }: Reported): void {
  const alert = id ? String(id) : null;
  const at = Number(t) || Date.now();
  addEntry({ alert, t: at, title: String(title ?? ''), body: String(body ?? ''), bg: true, vol: isVol({ alert }) });
  const rule = active().find((one) => one.id === alert);
  if (rule) noteFired(rule, Math.max(at, rule.lastFired ?? 0));
}

/** From a start before this one, or from a longer report. */
function isKnown({ id, t, title }: Reported): boolean {
  return log().some((entry) => entry.bg && entry.t === t && entry.alert === id && entry.title === title);
}

export function pullNative(): void {
  const settings = engine.get()?.settings;
  if (!native.available || !settings) return;
  if (settings.alertWatch2 && hostFile(WATCH_OFF) !== null) {
    settings.alertWatch2 = false;
    save();
  }
  // A report that can't be read may be half written: it stays for the next look.
  const text = hostFile(FIRED);
  const report = parsed<unknown>(text);
  if (report === null || text === taken) return;
  native.sync('deleteFile', FIRED);
  taken = text;
  if (!Array.isArray(report)) return;
  for (const firing of report) if (isRecord(firing) && !isKnown(firing)) takeOver(firing);
  void saveChange();
}
