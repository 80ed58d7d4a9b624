/** Alert rules on drawings of a price chart. Such a rule is deleted with its drawing. */
import { startPollingMarket } from '../../app/quotes/watched-markets';
import { getStoredDrawings } from '../../charts/drawings/store/drawing-store';
import { readNestedSettings } from '../../charts/model/chart-settings';
import type { StoredAlertRule } from '../../diary/document/alert-records';
import { isRecord } from '../../foundation/type-guards';
import { ex } from '../../market/ex';
import { listAllAlertRules, listEnabledRulesOfTypes, removeRulesWithoutSaving } from '../rules/rule-list';
import { parseInstrumentKey } from '../rules/rule-subject';
import { saveRulesAndUpdateBackgroundJob, saveAlertRule } from './save-rules';
import type { DrawingSketch } from '../../charts/drawings/tools/drawing';
import { getDrawingLinePricesAt } from '../../charts/drawings/tools/drawing-tools';
import type { EpochMilliseconds } from '../../diary/types';

const MAX_NAME_LENGTH = 60;

/** Functions that end the polling of a market, by the market's key. */
const subscriptions = new Map<string, () => void>();

/**
 * Returns the prices of a drawing's lines at the given time. The list is empty if there is no drawing, or if it doesn't
 * extend to that time.
 */
export function getLinePricesAt(drawing: DrawingSketch | null | undefined, time: EpochMilliseconds): number[] {
  return drawing ? getDrawingLinePricesAt(drawing, time) : [];
}

/** Returns the alert rule on a drawing, also if the rule is disabled, or null if there is none. */
export function findDrawingAlert(instrumentKey: string, drawingId: string): StoredAlertRule | null {
  return (
    listAllAlertRules().find((rule) => rule.type === 'draw' && rule.key === instrumentKey && rule.draw === drawingId) ??
    null
  );
}

/**
 * Polls the markets of all enabled rules on drawings, as for an open chart. Stops polling markets that have no such
 * rule any more.
 */
export function pollPricesForDrawingAlerts(): void {
  const wantedMarkets = new Map<string, 'tv' | 'ex'>();
  for (const rule of listEnabledRulesOfTypes('draw')) {
    const market = parseInstrumentKey(rule.key);
    if (market?.src === 'tv') wantedMarkets.set(market.sym, 'tv');
    else if (market) wantedMarkets.set(ex.marketKey(market.src, market.sym), 'ex');
  }
  for (const [instrumentKey, unsubscribe] of subscriptions)
    if (!wantedMarkets.has(instrumentKey) && subscriptions.delete(instrumentKey)) unsubscribe();
  for (const [instrumentKey, kind] of wantedMarkets)
    if (!subscriptions.has(instrumentKey)) subscriptions.set(instrumentKey, startPollingMarket(instrumentKey, kind));
}

/** Adds an alert rule on a drawing, or enables the existing one. Shows no message, because the chart does that. */
export function addDrawingAlertRule(
  instrumentKey: string,
  drawingId: string,
  meta: { title?: string; name?: string } = {},
): StoredAlertRule {
  const existingRule = findDrawingAlert(instrumentKey, drawingId);
  const names = {
    title: (meta.title ?? '').slice(0, MAX_NAME_LENGTH),
    name: (meta.name ?? '').slice(0, MAX_NAME_LENGTH),
  };
  const fields = existingRule
    ? { repeat: existingRule.repeat }
    : ({ key: instrumentKey, draw: drawingId, ...names, repeat: 'once' } as const);
  const rule = saveAlertRule(existingRule?.id, { type: 'draw', ...fields }, { done: null });
  pollPricesForDrawingAlerts();
  return rule;
}

/** Deletes the alert rules on these drawings and saves the change at once. */
export function removeDrawingAlerts(instrumentKey: string, drawingIds: readonly string[]): void {
  const removedRules = removeRulesWithoutSaving(
    (rule) => rule.type === 'draw' && rule.key === instrumentKey && drawingIds.includes(rule.draw ?? ''),
  );
  if (removedRules.length > 0) void saveRulesAndUpdateBackgroundJob();
}

function hasDrawingOfRule(instrumentKey: string, { draw }: StoredAlertRule): boolean {
  return getStoredDrawings(instrumentKey).some((drawing) => isRecord(drawing) && drawing['id'] === draw);
}

/**
 * Corrects the rules whose drawing is no longer on the chart of their instrument. If the drawing is on another
 * instrument's chart, the rule is moved there, otherwise it is deleted. Returns whether there were such rules; the
 * caller must then save the rules.
 */
export function repairDrawingAlerts(): boolean {
  const rulesWithoutDrawing = listAllAlertRules().filter(
    (rule) => rule.type === 'draw' && !hasDrawingOfRule(rule.key ?? '', rule),
  );
  for (const rule of rulesWithoutDrawing) {
    const instrumentKey = Object.keys(readNestedSettings('chartDraw')).find((other) => hasDrawingOfRule(other, rule));
    if (instrumentKey === undefined) removeRulesWithoutSaving((one) => one === rule);
    else rule.key = instrumentKey;
  }
  return rulesWithoutDrawing.length > 0;
}
