/** Tells the person that a rule holds: in the history, by the host's notification, by a toast and on the bell. */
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

/** A rule always notifies under one number, so its new notification takes the place of its last. */
function notify({ id, type }: StoredAlertRule, title: string, body: string): void {
  const number = String(hashText(id) % 100_000);
  const kind = type === 'jump' ? 'move' : type === 'liq' ? 'liq' : null;
  if (kind && native.has('notifyKind')) native.sync('notifyKind', number, title, body, kind);
  else native.sync('notify', number, title, body);
}

/** The caller notes it on the rule afterwards, and saves. */
export function fire(rule: StoredAlertRule, title: string, body: string): void {
  const { id: alert, type } = rule;
  const about = { asset: getRuleAssetId(rule), key: (type === 'draw' && rule.key) || null, level: getPriceLevel(rule) };
  const isNews = addToAlertHistory(rule, { alert, t: Date.now(), title, body, vol: type === 'jump', type, ...about });
  // Another device has told of it.
  if (!isNews) return;
  notify(rule, title, body);
  showAlertToast(body ? `${title} · ${body}` : title);
  updateBell();
}

/** What a rule remembers of a firing, here or in the host's background job. */
export function markRuleFired(rule: StoredAlertRule, t: EpochMilliseconds): void {
  rule.lastFired = t;
  rule.firedDay = isoDate(new Date(t));
  if (rule.repeat === 'once' && rule.type !== 'summary') rule.enabled = false;
  markFired(rule, t);
}
