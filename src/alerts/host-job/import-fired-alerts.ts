/** Imports the alerts that the native host's background job has sent while the app was closed or in the background. */
import { saveDiaryLater, saveDiaryNow } from '../../app/save';
import type { NotificationText } from '../../diary/document/alert-records';
import { engine } from '../../diary/engine';
import { changeDeviceSettings, getDeviceSettings } from '../../foundation/device-settings';
import { native } from '../../foundation/native';
import { parseJson } from '../../foundation/storage/parse-json';
import { isRecord } from '../../foundation/type-guards';
import { markRuleFiredWithoutSaving } from '../firing/fire';
import { addToAlertHistory, isSharpMoveAlert, getAlertHistory } from '../firing/alert-history';
import { listRulesIncludingGeneratedOnes } from '../rules/held-asset-moves';
import { MONITORING_STOPPED_FILE } from './continuous-monitoring';

const REPORT_FILE = 'alerts-fired.json';

/**
 * The text of the last imported report. It prevents a second import if the native host can't delete the report's file.
 */
let importedReport: string | null = null;

export function readNativeHostFile(fileName: string): string | null {
  const text = native.sync('readFile', fileName);
  return typeof text === 'string' ? text : null;
}

type ReportedFiring = NotificationText & { alert: string | null; t: number };

function parseFiring({ id, t, title, body }: Record<string, unknown>): ReportedFiring {
  return {
    alert: id ? String(id) : null,
    t: Number(t) || Date.now(),
    title: String(title ?? ''),
    body: String(body ?? ''),
  };
}

function importFiring(firing: ReportedFiring): void {
  const rule = listRulesIncludingGeneratedOnes().find((one) => one.id === firing.alert);
  addToAlertHistory(rule ?? null, { ...firing, bg: true, vol: isSharpMoveAlert(firing) });
  if (rule) markRuleFiredWithoutSaving(rule, Math.max(firing.t, rule.lastFired ?? 0));
}

/**
 * Whether an alert from the background job's report is already in the alert history. The job may have added newer
 * alerts to a report that was imported before.
 */
function isAlreadyImported({ alert, t, title }: ReportedFiring): boolean {
  return getAlertHistory().some((entry) => entry.bg && entry.t === t && entry.alert === alert && entry.title === title);
}

/**
 * Deletes the background job's report of fired alerts, or empties it if the host can't delete the file. Otherwise the
 * alerts would be imported again once the alert history no longer has them.
 */
function deleteReport(): void {
  native.sync('deleteFile', REPORT_FILE);
  if (readNativeHostFile(REPORT_FILE)) native.sync('writeFile', REPORT_FILE, '[]');
}

/**
 * Imports the alerts of the background job into the alert history. If the user has stopped continuous monitoring from
 * its notification, the setting is switched off as well.
 */
export function importBackgroundAlerts(): void {
  const doc = engine.get();
  if (!native.available || !doc) return;
  if (getDeviceSettings(doc).alertWatch2 && readNativeHostFile(MONITORING_STOPPED_FILE) !== null) {
    changeDeviceSettings(doc, { alertWatch2: false });
    saveDiaryLater();
  }
  // A report that can't be parsed may be incomplete, because the host is still writing it. It is read again next
  // time.
  const text = readNativeHostFile(REPORT_FILE);
  const report = parseJson<unknown>(text);
  if (report === null || text === importedReport) return;
  deleteReport();
  importedReport = text;
  if (!Array.isArray(report)) return;
  const firings = report.filter(isRecord).map(parseFiring);
  for (const firing of firings) if (!isAlreadyImported(firing)) importFiring(firing);
  void saveDiaryNow();
}
