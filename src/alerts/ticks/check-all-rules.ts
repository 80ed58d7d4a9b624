/**
 * Checks the alert rules after each update of the prices. Rules on liquidations and on market news are checked in the
 * other files of this folder.
 */
import { areAutomaticDiaryEditsAllowed } from '../../app/automatic-edits';
import { saveDiaryLater } from '../../app/save';
import { state } from '../../app/state';
import type { NotificationText, StoredAlertRule } from '../../diary/document/alert-records';
import type { LiveView } from '../../diary/types';
import { store } from '../../foundation/store';
import { findFiredAlerts } from '../check/check-rules';
import { createRuleCheckContext } from '../check/check-context';
import { crossingMemory } from '../check/crossing-memory';
import { repairDrawingAlerts, pollPricesForDrawingAlerts } from '../edits/drawing-alerts';
import { adjustAlertsAndDrawingsForSplits } from '../edits/adjust-levels-for-splits';
import { fireAlert, markRuleFiredWithoutSaving } from '../firing/fire';
import { syncAlertRules } from '../host-job/sync-rules';
import { listRulesIncludingGeneratedOnes } from '../rules/held-asset-moves';

/**
 * Returns the notification that the rule would send now, even if the rule is disabled or has fired recently. Null when
 * its condition doesn't hold.
 */
export function previewAlertNotification(rule: StoredAlertRule, live: LiveView | null): NotificationText | null {
  const [firing] = findFiredAlerts(
    [{ ...rule, enabled: true, lastFired: 0, firedDay: null }],
    crossingMemory,
    createRuleCheckContext(live),
  ).firings;
  return firing ? { title: firing.title, body: firing.body } : null;
}

/**
 * Checks the rules and sends the notifications of those that fire. Only the leader tab does this, and only while the
 * app is online and has checked what other devices have changed. `live` is null for an empty diary; rules on prices and
 * drawings are checked all the same.
 */
export function checkAlertRules(live: LiveView | null): void {
  pollPricesForDrawingAlerts();
  // The leader tab checks the rules. This tab's last known sides would be outdated if it became the leader later.
  if (!store.leads()) return crossingMemory.sides.clear();
  if (state.online !== true || !areAutomaticDiaryEditsAllowed()) return;

  const hasChangedRules = [repairDrawingAlerts(), adjustAlertsAndDrawingsForSplits()].includes(true);
  const context = createRuleCheckContext(live);
  const { firings, memory: nextMemory } = findFiredAlerts(listRulesIncludingGeneratedOnes(), crossingMemory, context);
  Object.assign(crossingMemory, nextMemory);
  for (const { rule, title, body } of firings) {
    fireAlert(rule, title, body);
    markRuleFiredWithoutSaving(rule, context.now);
  }
  if (!hasChangedRules && firings.length === 0) return;
  saveDiaryLater();
  syncAlertRules();
}
