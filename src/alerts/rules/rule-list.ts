/**
 * The stored alert rules of the open diary. `listAllAlertRules` returns the diary's own array, so whoever changes this
 * array changes the diary.
 */
import type { StoredAlertRule, AlertType } from '../../diary/document/alert-records';
import { engine } from '../../diary/engine';

/**
 * Returns all stored rules, including disabled ones and the rule on all held assets. Without an open diary the list is
 * empty.
 */
export function listAllAlertRules(): StoredAlertRule[] {
  const doc = engine.get();
  return doc ? ((doc.alerts ??= []) as StoredAlertRule[]) : [];
}

export function findAlertRule(ruleId: string | null | undefined): StoredAlertRule | null {
  return listAllAlertRules().find((rule) => rule.id === ruleId) ?? null;
}

/**
 * Returns the rules that the alerts board lists. The rule on all held assets is left out, because it has a switch of
 * its own.
 */
export function listIndividualAlertRules(): StoredAlertRule[] {
  return listAllAlertRules().filter(({ type }) => type !== 'myMoves');
}

/** Returns the enabled rules, except the rule on all held assets, which has a switch of its own. */
export function listEnabledIndividualAlertRules(): StoredAlertRule[] {
  return listIndividualAlertRules().filter(({ enabled }) => enabled);
}

export function listEnabledRulesOfTypes(...types: AlertType[]): StoredAlertRule[] {
  return listAllAlertRules().filter(({ type, enabled }) => enabled && types.includes(type));
}

export function listPortfolioValueRules(portfolioId: string): StoredAlertRule[] {
  return listAllAlertRules().filter(({ type, pf }) => type === 'value' && pf === portfolioId);
}

/**
 * Removes rules and returns them. The array itself is changed and not replaced, because other portfolios in memory
 * share it.
 */
export function removeRulesWithoutSaving(shouldRemove: (rule: StoredAlertRule) => boolean): StoredAlertRule[] {
  const rules = listAllAlertRules();
  const removedRules = rules.filter(shouldRemove);
  for (const rule of removedRules) rules.splice(rules.indexOf(rule), 1);
  return removedRules;
}
