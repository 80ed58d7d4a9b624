/**
 * Saves, enables, disables and deletes alert rules, and informs the background job that checks them while the app is
 * closed.
 */
import { updateBell } from '../../app/frame/bell';
import { saveDiaryNow } from '../../app/save';
import type { StoredAlertRule, AlertRuleFields } from '../../diary/document/alert-records';
import { getOpenPortfolioId } from '../../diary/opening/open-diary';
import { pf } from '../../app/pf';
import { createUniqueId } from '../../foundation/helpers';
import { T } from '../../foundation/i18n';
import { crossingMemory } from '../check/crossing-memory';
import { requestNotificationPermissionIfNeeded } from '../firing/notification-permission';
import { clearUnusedLastSeenEvents } from '../host-job/last-seen';
import { syncAlertRules } from '../host-job/sync-rules';
import {
  listAllAlertRules,
  listPortfolioValueRules,
  findAlertRule,
  removeRulesWithoutSaving,
} from '../rules/rule-list';
import {
  getRuleAssetOrSubstitute,
  isRuleForThisAsset,
  createRuleAssetFields,
  getWatchedStockTicker,
} from '../rules/rule-subject';
import { describeAlertRule } from '../rules/rule-texts';
import type { Asset, EpochMilliseconds } from '../../diary/types';

export interface SaveRuleOptions {
  /** The toast that is shown once the rule is stored. The default is "Оповещение сохранено"; null shows none. */
  done?: string | null;
  /** Whether a disabled rule stays disabled when it is saved. Otherwise saving usually enables the rule. */
  keepSwitch?: boolean;
  /**
   * When the form was opened, and the fields that the rule had then. If the rule has fired since and is saved without
   * changes, it must not fire again for the same reason.
   */
  opened?: { at: EpochMilliseconds; fields: AlertRuleFields } | undefined;
}

/**
 * Stores the rules at once, sends them to the background job and updates the bell icon. Returns whether they were
 * stored.
 */
export function saveRulesAndUpdateBackgroundJob(successMessage?: string | null): Promise<boolean> {
  const saving = saveDiaryNow(successMessage ?? undefined);
  clearUnusedLastSeenEvents();
  syncAlertRules();
  updateBell();
  return saving;
}

/**
 * Enables a rule, which may then fire again on the same day. If the price crossed the rule's drawing while the rule was
 * disabled, the crossing doesn't count.
 */
function enableRule(rule: StoredAlertRule): void {
  Object.assign(rule, { enabled: true, firedDay: null });
  crossingMemory.sides.delete(rule.id);
}

function writeRuleFields(rule: StoredAlertRule, fields: Partial<StoredAlertRule>): void {
  Object.assign(rule, fields);
  for (const [name, value] of Object.entries(fields)) if (value === undefined) Reflect.deleteProperty(rule, name);
}

/**
 * Returns the id of the portfolio whose value the rule watches. If the rule is new or its portfolio was deleted, this
 * is the open portfolio. Undefined for rules that don't watch a portfolio's value.
 */
function getWatchedPortfolioId(rule: StoredAlertRule): string | undefined {
  if (rule.type !== 'value') return undefined;
  return pf.list().some(({ id }) => id === rule.pf) ? rule.pf : getOpenPortfolioId();
}

/**
 * Returns new values for the fields that serve to convert a share's price level after a stock split. The level then
 * counts as set now, in today's units, and earlier conversions no longer apply. Used when the user saves a rule or
 * gives its asset another instrument.
 */
function createLevelUnitFields(rule: StoredAlertRule): Pick<StoredAlertRule, 'setAt' | 'units' | 'asSet'> {
  const isLevel = rule.type === 'price' || rule.type === 'draw';
  return { setAt: isLevel && getWatchedStockTicker(rule) ? Date.now() : undefined, units: undefined, asSet: undefined };
}

/**
 * Whether the rule fired while its form was open and was saved without changes. It must not fire again for the same
 * reason.
 */
function hasFiredSinceFormOpened(
  stored: StoredAlertRule,
  fields: AlertRuleFields,
  { opened }: SaveRuleOptions,
): boolean {
  if (!opened || (stored.lastFired ?? 0) < opened.at) return false;
  return JSON.stringify({ ...fields, repeat: null }) === JSON.stringify({ ...opened.fields, repeat: null });
}

/**
 * Saves the fields of a form in the rule with this id, and sends all rules to the background job. Fields that the form
 * doesn't have stay, because the rule may have fired while the form was open. A field that is undefined is removed.
 * Without an id, or if the rule was deleted meanwhile, a new rule is added.
 */
export function saveAlertRule(
  ruleId: string | null | undefined,
  fields: AlertRuleFields,
  options: SaveRuleOptions = {},
): StoredAlertRule {
  clearUnusedLastSeenEvents();
  const stored = findAlertRule(ruleId);
  const hasFiredMeanwhile = stored !== null && hasFiredSinceFormOpened(stored, fields, options);
  const previousCondition = stored && describeAlertRule(stored);
  const rule = stored ?? { id: ruleId || createUniqueId(), ...fields, enabled: true };
  if (!stored) listAllAlertRules().push(rule);
  // If the user has chosen another asset, the stored details of the previous one are removed.
  if (rule.asset !== fields.asset) writeRuleFields(rule, createRuleAssetFields(null));
  writeRuleFields(rule, fields);
  if (rule.asset) writeRuleFields(rule, createRuleAssetFields(getRuleAssetOrSubstitute(rule)));
  writeRuleFields(rule, { pf: getWatchedPortfolioId(rule), ...createLevelUnitFields(rule) });
  // A new condition doesn't wait for the end of the cooldown that its predecessor has begun.
  if (stored && describeAlertRule(rule) !== previousCondition) delete rule.lastFired;
  if (hasFiredMeanwhile) rule.enabled = rule.repeat !== 'once';
  else if (stored && !options.keepSwitch) enableRule(rule);
  void saveRulesAndUpdateBackgroundJob(options.done === undefined ? T('Оповещение сохранено') : options.done);
  if (rule.enabled) void requestNotificationPermissionIfNeeded();
  return rule;
}

export function setAlertRuleEnabled(ruleId: string, isEnabled: boolean): void {
  const rule = findAlertRule(ruleId);
  if (!rule) return;
  if (isEnabled) enableRule(rule);
  else rule.enabled = false;
  void saveRulesAndUpdateBackgroundJob();
}

/**
 * Updates the rules of an asset to which the user has given another instrument. The caller must save the rules
 * afterwards.
 */
export function updateAlertRulesOfAsset(previousAsset: Asset, changedAsset: Asset): void {
  for (const rule of listAllAlertRules().filter(
    (one) => one.asset === changedAsset.id && isRuleForThisAsset(one, previousAsset),
  )) {
    writeRuleFields(rule, createRuleAssetFields(changedAsset));
    writeRuleFields(rule, createLevelUnitFields(rule));
  }
}

export function removePortfolioValueRules(portfolioId: string): void {
  const removedRules = listPortfolioValueRules(portfolioId);
  if (removedRules.length === 0) return;
  removeRulesWithoutSaving((rule) => removedRules.includes(rule));
  void saveRulesAndUpdateBackgroundJob();
}

/** Deletes a rule. `successMessage` is the text of a toast that is shown once the change is stored. */
export function deleteAlertRule(ruleId: string, successMessage?: string): void {
  removeRulesWithoutSaving((rule) => rule.id === ruleId);
  void saveRulesAndUpdateBackgroundJob(successMessage);
}
