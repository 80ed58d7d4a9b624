/** Alert rules on drawings of a price chart. Such a rule is deleted with its drawing. */
import { subscribeToMarket } from '../../app/quotes/watched-markets';
import { getStoredDrawings } from '../../charts/drawings/store/store';
import { readSettingsRecord } from '../../charts/model/settings';
import type { StoredAlertRule } from '../../diary/document/alert-records';
import { isRecord } from '../../foundation/type-guards';
import { ex } from '../../market/ex';
import { list, listEnabledRules, removeRules } from '../rules/list';
import { parseSourceAndSymbol } from '../rules/subjects';
import { saveAndSyncRules, saveRule } from './save-rules';
import type { Sketch } from '../../charts/drawings/tools/drawing';
import { lineAt } from '../../charts/drawings/tools/tools';
import type { EpochMilliseconds } from '../../diary/types';

const LONGEST_NAME = 60;

/** Functions that end the polling of a market, by the market's key. */
const watching = new Map<string, () => void>();

/** Returns the prices of a drawing's lines at a time, or an empty list without a drawing. */
export function getLinePricesAt(drawing: Sketch | null | undefined, time: EpochMilliseconds): number[] {
  return drawing ? lineAt(drawing, time) : [];
}

export function drawAlertOf(instrumentKey: string, drawingId: string): StoredAlertRule | null {
  return list().find((rule) => rule.type === 'draw' && rule.key === instrumentKey && rule.draw === drawingId) ?? null;
}

/** Polls the markets of all enabled rules on drawings, as for an open chart, and stops polling others. */
export function watchDraw(): void {
  const wantedMarkets = new Map<string, 'tv' | 'ex'>();
  for (const rule of listEnabledRules('draw')) {
    const market = parseSourceAndSymbol(rule.key);
    if (market?.src === 'tv') wantedMarkets.set(market.sym, 'tv');
    else if (market) wantedMarkets.set(ex.marketKey(market.src, market.sym), 'ex');
  }
  for (const [instrumentKey, unsubscribe] of watching)
    if (!wantedMarkets.has(instrumentKey) && watching.delete(instrumentKey)) unsubscribe();
  for (const [instrumentKey, kind] of wantedMarkets)
    if (!watching.has(instrumentKey)) watching.set(instrumentKey, subscribeToMarket(instrumentKey, kind));
}

/** Shows no message, because the chart does that. */
export function addDrawAlert(
  instrumentKey: string,
  drawingId: string,
  meta: { title?: string; name?: string } = {},
): StoredAlertRule {
  const existingRule = drawAlertOf(instrumentKey, drawingId);
  const names = { title: (meta.title ?? '').slice(0, LONGEST_NAME), name: (meta.name ?? '').slice(0, LONGEST_NAME) };
  const fields = existingRule
    ? { repeat: existingRule.repeat }
    : ({ key: instrumentKey, draw: drawingId, ...names, repeat: 'once' } as const);
  const rule = saveRule(existingRule?.id, { type: 'draw', ...fields }, { done: null });
  watchDraw();
  return rule;
}

export function removeDrawAlerts(instrumentKey: string, drawingIds: readonly string[]): void {
  const removedRules = removeRules(
    (rule) => rule.type === 'draw' && rule.key === instrumentKey && drawingIds.includes(rule.draw ?? ''),
  );
  if (removedRules.length > 0) void saveAndSyncRules();
}

function holds(instrumentKey: string, { draw }: StoredAlertRule): boolean {
  return getStoredDrawings(instrumentKey).some((drawing) => isRecord(drawing) && drawing['id'] === draw);
}

/**
 * Moves a rule to the instrument on whose chart its drawing is now, or deletes the rule if the drawing is gone. Returns
 * whether any rule was concerned.
 */
export function pruneDraw(): boolean {
  const rulesWithoutDrawing = list().filter((rule) => rule.type === 'draw' && !holds(rule.key ?? '', rule));
  for (const rule of rulesWithoutDrawing) {
    const instrumentKey = Object.keys(readSettingsRecord('chartDraw')).find((other) => holds(other, rule));
    if (instrumentKey === undefined) removeRules((one) => one === rule);
    else rule.key = instrumentKey;
  }
  return rulesWithoutDrawing.length > 0;
}
