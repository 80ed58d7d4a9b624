/** The diary's rules themselves. */
import type { StoredAlertRule, AlertType } from '../../diary/document/alert-records';
import { engine } from '../../diary/engine';

export function list(): StoredAlertRule[] {
  const doc = engine.get();
  return doc ? ((doc.alerts ??= []) as StoredAlertRule[]) : [];
}

export function ruleOf(id: string | null | undefined): StoredAlertRule | null {
  return list().find((rule) => rule.id === id) ?? null;
}

/** What the lists show: the watch over all held assets has a switch of its own. */
export function rules(): StoredAlertRule[] {
  return list().filter(({ type }) => type !== 'myMoves');
}

export function activeRules(): StoredAlertRule[] {
  return rules().filter(({ enabled }) => enabled);
}

export function listEnabledRules(...types: AlertType[]): StoredAlertRule[] {
  return list().filter(({ type, enabled }) => enabled && types.includes(type));
}

/** The rules on that portfolio's own value: they say nothing about any other. */
export function listPortfolioRules(id: string): StoredAlertRule[] {
  return list().filter(({ type, pf }) => type === 'value' && pf === id);
}

/** In place: every portfolio that was open holds the same list. Answers what went. */
export function removeRules(goes: (rule: StoredAlertRule) => boolean): StoredAlertRule[] {
  const all = list();
  const gone = all.filter(goes);
  for (const rule of gone) all.splice(all.indexOf(rule), 1);
  return gone;
}
