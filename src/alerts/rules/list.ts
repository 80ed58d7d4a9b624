/** The stored alert rules of the open diary. Changes of the array change the diary. */
import type { StoredAlertRule, AlertType } from '../../diary/document/alert-records';
import { engine } from '../../diary/engine';

export function list(): StoredAlertRule[] {
  const doc = engine.get();
  return doc ? ((doc.alerts ??= []) as StoredAlertRule[]) : [];
}

export function ruleOf(id: string | null | undefined): StoredAlertRule | null {
  return list().find((rule) => rule.id === id) ?? null;
}

/** The rules that the lists show. The rule on all held assets is left out, because it has a switch of its own. */
export function rules(): StoredAlertRule[] {
  return list().filter(({ type }) => type !== 'myMoves');
}

export function activeRules(): StoredAlertRule[] {
  return rules().filter(({ enabled }) => enabled);
}

export function listEnabledRules(...types: AlertType[]): StoredAlertRule[] {
  return list().filter(({ type, enabled }) => enabled && types.includes(type));
}

/** The rules on the value of one portfolio. */
export function listPortfolioRules(id: string): StoredAlertRule[] {
  return list().filter(({ type, pf }) => type === 'value' && pf === id);
}

/** Changes the array in place, because all open portfolios share it. Returns the removed rules. */
export function removeRules(goes: (rule: StoredAlertRule) => boolean): StoredAlertRule[] {
  const all = list();
  const gone = all.filter(goes);
  for (const rule of gone) all.splice(all.indexOf(rule), 1);
  return gone;
}
