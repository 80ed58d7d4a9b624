/**
 * Copies the user's drawings from the charts of single exchanges to the charts of the average price of all exchanges.
 */
import type { Settings } from '../../diary/settings';
import { getCommonPairSymbol, AVERAGE_EXCHANGE, buildMarketKey, parseMarketKey } from './exchanges';
import { deepCopy } from '../../foundation/helpers';
import { isRecord } from '../../foundation/type-guards';

const MAX_DRAWINGS = 150;

interface Drawing {
  id: string;
}

/**
 * Returns the stored drawings of a chart; null if the stored value isn't a list. Damaged items of the list may be null.
 */
function readDrawings(value: unknown): readonly (Drawing | null)[] | null {
  return Array.isArray(value) ? value : null;
}

/**
 * Copies the drawings on charts of single exchanges to the charts of the same pairs' average prices. Each chart is
 * copied only once, and the original drawings stay. Returns how many charts were copied in this call.
 */
export function migrateDrawingsToAverageCharts(settings: Settings): number {
  const charts = settings.chartDraw;
  if (!isRecord(charts)) return 0;
  const done = { ...(settings.aggregateDrawMigration as Record<string, true> | undefined) };
  let copied = 0;
  for (const [instrument, value] of Object.entries(charts)) {
    const { ex, sym } = parseMarketKey(instrument);
    const pair = ex === AVERAGE_EXCHANGE ? null : getCommonPairSymbol(ex, sym);
    const drawings = readDrawings(value);
    if (!pair || !drawings || Object.hasOwn(done, instrument)) continue;

    const target = buildMarketKey(AVERAGE_EXCHANGE, pair);
    const merged = [...(readDrawings(charts[target]) ?? [])];
    const ids = new Set(merged.map((drawing) => drawing?.id));
    for (const drawing of drawings) {
      if (!drawing || ids.has(drawing.id)) continue;
      ids.add(drawing.id);
      merged.push(deepCopy(drawing));
    }
    charts[target] = merged.slice(-MAX_DRAWINGS);
    done[instrument] = true;
    copied += 1;
  }
  if (copied > 0) settings.aggregateDrawMigration = done;
  return copied;
}
