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
export function getLinePricesAt(drawing: Sketch | null | undefined, t: EpochMilliseconds): number[] {
  return drawing ? lineAt(drawing, t) : [];
}

export function drawAlertOf(key: string, id: string): StoredAlertRule | null {
  return list().find((rule) => rule.type === 'draw' && rule.key === key && rule.draw === id) ?? null;
}

/** Polls the markets of all enabled rules on drawings, as for an open chart, and stops polling others. */
export function watchDraw(): void {
  const wanted = new Map<string, 'tv' | 'ex'>();
  for (const rule of listEnabledRules('draw')) {
    const market = parseSourceAndSymbol(rule.key);
    if (market?.src === 'tv') wanted.set(market.sym, 'tv');
    else if (market) wanted.set(ex.marketKey(market.src, market.sym), 'ex');
  }
  for (const [key, stop] of watching) if (!wanted.has(key) && watching.delete(key)) stop();
  for (const [key, kind] of wanted) if (!watching.has(key)) watching.set(key, subscribeToMarket(key, kind));
}

/** Shows no message, because the chart does that. */
export function addDrawAlert(key: string, id: string, meta: { title?: string; name?: string } = {}): StoredAlertRule {
  const known = drawAlertOf(key, id);
  const names = { title: (meta.title ?? '').slice(0, LONGEST_NAME), name: (meta.name ?? '').slice(0, LONGEST_NAME) };
  const fields = known ? { repeat: known.repeat } : ({ key, draw: id, ...names, repeat: 'once' } as const);
  const rule = saveRule(known?.id, { type: 'draw', ...fields }, { done: null });
  watchDraw();
  return rule;
}

export function removeDrawAlerts(key: string, ids: readonly string[]): void {
  const gone = removeRules((rule) => rule.type === 'draw' && rule.key === key && ids.includes(rule.draw ?? ''));
  if (gone.length > 0) void saveAndSyncRules();
}

function holds(key: string, { draw }: StoredAlertRule): boolean {
  return getStoredDrawings(key).some((drawing) => isRecord(drawing) && drawing['id'] === draw);
}

/**
 * Moves a rule to the instrument on whose chart its drawing is now, or deletes the rule if the drawing is gone. Returns
 * whether any rule was concerned.
 */
export function pruneDraw(): boolean {
  const lost = list().filter((rule) => rule.type === 'draw' && !holds(rule.key ?? '', rule));
  for (const rule of lost) {
    const key = Object.keys(readSettingsRecord('chartDraw')).find((other) => holds(other, rule));
    if (key === undefined) removeRules((one) => one === rule);
    else rule.key = key;
  }
  return lost.length > 0;
}
