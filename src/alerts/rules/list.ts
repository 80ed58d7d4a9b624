/** The diary's rules themselves. */
import type { Rule, RuleType } from '../../diary/document/alert-records';
import { engine } from '../../diary/engine';

export function list(): Rule[] {
  const doc = engine.get();
  return doc ? ((doc.alerts ??= []) as Rule[]) : [];
}

export function ruleOf(id: string | null | undefined): Rule | null {
  return list().find((rule) => rule.id === id) ?? null;
}

/** What the lists show: the watch over all held assets has a switch of its own. */
export function rules(): Rule[] {
  return list().filter(({ type }) => type !== 'myMoves');
}

export function activeRules(): Rule[] {
  return rules().filter(({ enabled }) => enabled);
}

export function switchedOn(...types: RuleType[]): Rule[] {
  return list().filter(({ type, enabled }) => enabled && types.includes(type));
}

/** The rules on that portfolio's own value: they say nothing about any other. */
export function ofPortfolio(id: string): Rule[] {
  return list().filter(({ type, pf }) => type === 'value' && pf === id);
}

/** In place: every portfolio that was open holds the same list. Answers what went. */
export function removeRules(goes: (rule: Rule) => boolean): Rule[] {
  const all = list();
  const gone = all.filter(goes);
  for (const rule of gone) all.splice(all.indexOf(rule), 1);
  return gone;
}
