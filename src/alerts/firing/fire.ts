/**
 * Reports a fired rule to the user: in the alert history, with a notification of the native host, a toast and the bell
 * icon.
 */
import { updateBell } from '../../app/frame/bell';
import type { StoredAlertRule } from '../../diary/document/alert-records';
import type { EpochMilliseconds } from '../../diary/types';
import { native } from '../../foundation/native';
import { isoDate } from '../../foundation/time/days';
import { getPriceLevel } from '../rules/chart-of';
import { hashText } from '../rules/hash';
import { markFired } from '../rules/my-moves';
import { getRuleAssetId } from '../rules/subjects';
import { addToAlertHistory } from './history';
import { showAlertToast } from './alert-toasts';

/** A rule always uses the same notification id, so that a new notification replaces its previous one. */
function notify({ id, type }: StoredAlertRule, title: string, body: string): void {
  const number = String(hashText(id) % 100_000);
  const kind = type === 'jump' ? 'move' : type === 'liq' ? 'liq' : null;
  if (kind && native.has('notifyKind')) native.sync('notifyKind', number, title, body, kind);
  else native.sync('notify', number, title, body);
}

/** Reports that a rule has fired. The caller then marks the rule as fired and saves it. */
export function fire(rule: StoredAlertRule, title: string, body: string): void {
  const { id: alert, type } = rule;
  const about = { asset: getRuleAssetId(rule), key: (type === 'draw' && rule.key) || null, level: getPriceLevel(rule) };
  const isNews = addToAlertHistory(rule, { alert, t: Date.now(), title, body, vol: type === 'jump', type, ...about });
  // The alert came from another device and is in the history already.
  if (!isNews) return;
  notify(rule, title, body);
  showAlertToast(body ? `${title} · ${body}` : title);
  updateBell();
}

/** Marks a rule as fired, by this app or by the background job. */
export function markRuleFired(rule: StoredAlertRule, t: EpochMilliseconds): void {
  rule.lastFired = t;
  rule.firedDay = isoDate(new Date(t));
  if (rule.repeat === 'once' && rule.type !== 'summary') rule.enabled = false;
  markFired(rule, t);
}
