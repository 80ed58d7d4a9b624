/** Rules that the user can add with one click: on sharp moves of every held asset, and of the portfolio. */
import type { StoredAlertRule } from '../../diary/document/alert-records';
import { clamp, createUniqueId } from '../../foundation/helpers';
import { listAllAlertRules } from '../rules/rule-list';
import { findHeldAssetPriceAlert, forgetHeldAssetFirings } from '../rules/held-asset-moves';
import { getRuleWindowMinutes } from '../rules/rule-subject';
import { saveRulesAndUpdateBackgroundJob, saveAlertRule } from './save-rules';

const toValidPercent = (value: number): number => clamp(Number(value) || 0, 0, 100);

function addHeldAssetMovesRule(): StoredAlertRule {
  const rule: StoredAlertRule = {
    id: createUniqueId(),
    type: 'myMoves',
    h1: 5,
    h24: 10,
    dir: 'any',
    repeat: 'each',
    enabled: true,
    fired: {},
  };
  listAllAlertRules().push(rule);
  return rule;
}

function changeThreshold(rule: StoredAlertRule, field: 'h1' | 'h24', percent: number | null | undefined): void {
  if (percent == null || toValidPercent(percent) === rule[field]) return;
  rule[field] = toValidPercent(percent);
  forgetHeldAssetFirings(rule, field);
}

/**
 * Changes the rule that watches the price moves of all held assets, and adds it when there is none. A threshold that is
 * null or missing stays as it is. `successMessage` is the text of a toast that is shown once the rule is stored.
 */
export function updateHeldAssetPriceAlert(
  isEnabled: boolean,
  hourPercent?: number | null,
  dayPercent?: number | null,
  successMessage?: string,
): StoredAlertRule {
  const rule = findHeldAssetPriceAlert() ?? addHeldAssetMovesRule();
  rule.enabled = Boolean(isEnabled);
  changeThreshold(rule, 'h1', hourPercent);
  changeThreshold(rule, 'h24', dayPercent);
  void saveRulesAndUpdateBackgroundJob(successMessage);
  return rule;
}

/** The ready-made rule on sharp moves of the portfolio: 2 % up or down within an hour. Nothing is saved. */
export function createSharpPortfolioMoveAlert(): Omit<StoredAlertRule, 'id'> {
  return { type: 'jump', target: 'portfolio', window: 60, value: 2, dir: 'any', repeat: 'each', enabled: true };
}

/** Whether a rule watches sharp moves of the portfolio within an hour or less. Disabled rules count, too. */
export function hasSharpPortfolioMoveAlert(): boolean {
  return listAllAlertRules().some(
    (rule) => rule.type === 'jump' && rule.target === 'portfolio' && getRuleWindowMinutes(rule) <= 60,
  );
}

/** Adds and saves the ready-made rule on sharp moves of the portfolio, even if a similar rule exists. */
export function addSharpPortfolioMoveAlert(): StoredAlertRule {
  return saveAlertRule(null, createSharpPortfolioMoveAlert());
}
