/**
 * Reports a fired rule to the user: in the alert history, with a notification of the native host, a toast and the bell
 * icon.
 */
import { updateBell } from '../../app/frame/bell';
import type { StoredAlertRule } from '../../diary/document/alert-records';
import type { EpochMilliseconds } from '../../diary/types';
import { native } from '../../foundation/native';
import { formatIsoDay } from '../../foundation/time/days';
import { getRulePriceLevel } from '../rules/alert-chart';
import { hashText } from '../rules/hash';
import { markHeldAssetAlertFired } from '../rules/held-asset-moves';
import { getRuleAssetId } from '../rules/rule-subject';
import { addToAlertHistory } from './alert-history';
import { showAlertToast } from './alert-toasts';

/**
 * Shows an alert as a system notification. A rule always uses the same notification id, so that a new notification
 * replaces the rule's previous one.
 */
function showHostNotification({ id, type }: StoredAlertRule, title: string, body: string): void {
  const notificationId = String(hashText(id) % 100_000);
  const channel = type === 'jump' ? 'move' : type === 'liq' ? 'liq' : null;
  if (channel && native.has('notifyKind')) native.sync('notifyKind', notificationId, title, body, channel);
  else native.sync('notify', notificationId, title, body);
}

/**
 * Reports that a rule has fired, unless the alert history already has the same market event from another device. In
 * both cases, the caller must afterwards mark the rule as fired and save it.
 */
export function fireAlert(rule: StoredAlertRule, title: string, body: string): void {
  const { id: alert, type } = rule;
  const subject = {
    asset: getRuleAssetId(rule),
    key: (type === 'draw' && rule.key) || null,
    level: getRulePriceLevel(rule),
  };
  const isNews = addToAlertHistory(rule, { alert, t: Date.now(), title, body, vol: type === 'jump', type, ...subject });
  // An alert that came from another device is in the history already, so it isn't shown again.
  if (!isNews) return;
  showHostNotification(rule, title, body);
  showAlertToast(body ? `${title} · ${body}` : title);
  updateBell();
}

/**
 * Stores in the rule when the app or the background job has fired it. Also disables the rule if it fires only once.
 * Rules of the type "summary" stay enabled, because they fire every day.
 */
export function markRuleFiredWithoutSaving(rule: StoredAlertRule, firedAt: EpochMilliseconds): void {
  rule.lastFired = firedAt;
  rule.firedDay = formatIsoDay(new Date(firedAt));
  if (rule.repeat === 'once' && rule.type !== 'summary') rule.enabled = false;
  markHeldAssetAlertFired(rule, firedAt);
}
