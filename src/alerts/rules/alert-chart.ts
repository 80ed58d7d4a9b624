/** Finds the chart that opens when the user clicks an alert rule or an entry of the alert history. */
import type { AlertTarget } from '../../charts/widgets/annotations/reference-lines';
import type { AlertLogEntry, StoredAlertRule } from '../../diary/document/alert-records';
import { engine } from '../../diary/engine';
import { findAlertRule } from './rule-list';
import { generateAlertRulesOfHeldAssets } from './held-asset-moves';
import { getUnambiguousRuleAssetId, parseInstrumentKey } from './rule-subject';
import { getSharpMoveSubjectName } from './rule-texts';

type AlertSource = Pick<AlertLogEntry, 'alert' | 'asset' | 'key' | 'level'>;

/**
 * Returns the price level that is drawn on the chart. Null for rules that don't wait for a certain price of an asset.
 */
export function getRulePriceLevel({
  type,
  value = 0,
  cond,
}: StoredAlertRule): NonNullable<AlertLogEntry['level']> | null {
  return type === 'price' && value > 0 ? { v: value, cond } : null;
}

function getTargetLevel({ level }: AlertSource, rule: StoredAlertRule | null): AlertTarget['level'] {
  if (level) return { ...level, fired: true };
  const ruleLevel = rule && getRulePriceLevel(rule);
  return ruleLevel && { ...ruleLevel, fired: !rule.enabled && Boolean(rule.lastFired) };
}

/**
 * Returns the chart that belongs to a history entry or, given `{ alert: id }`, to a rule. Null when there is no chart.
 */
export function findAlertChart(source: AlertSource): AlertTarget | null {
  const rule =
    findAlertRule(source.alert) ??
    (source.asset ? null : generateAlertRulesOfHeldAssets().find(({ id }) => id === source.alert)) ??
    null;
  const isAssetOfRule = !source.asset || source.asset === rule?.asset;
  const assetId = isAssetOfRule ? rule && getUnambiguousRuleAssetId(rule) : source.asset;
  if (assetId && engine.asset(assetId)) {
    const level = getTargetLevel(source, rule);
    return level ? { a: assetId, level } : { a: assetId };
  }
  const market = parseInstrumentKey(source.key || (rule?.type === 'draw' ? rule.key : null));
  if (market) return { q: { ...market, name: rule?.title || market.sym } };
  if (rule?.type !== 'jump' || rule.target !== 'index' || !rule.quote) return null;
  return { q: { src: 'tv', sym: rule.quote, name: getSharpMoveSubjectName(rule) } };
}
