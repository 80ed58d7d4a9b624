/** A cache of the candles that charts have shown recently, so that a chart opens at once the next time. */
import { store } from '../../../foundation/store';
import { isOlderThan } from '../../../foundation/time/age';
import { DAY, HOUR, MINUTE } from '../../../foundation/time/durations';
import { isRecord, recordOrEmpty } from '../../../foundation/type-guards';
import type { Candle } from '../../model/types';

const RECORD_NAME = 'qz-chartmem';
const MAX_CHARTS = 24;
/** The maximum number of candles per chart that are cached in memory. */
const MAX_CANDLES_IN_MEMORY = 1500;
/** The maximum number of candles per chart that are stored on the device. */
const MAX_STORED_CANDLES = 500;
const WRITE_DELAY_MS = 4000;

interface CachedChart {
  at: number;
  candles: Candle[];
}

let entries: Map<string, CachedChart> | null = null;
let writeTimer: ReturnType<typeof setTimeout> | undefined;

function parseCandle(row: unknown): Candle[] {
  if (!Array.isArray(row) || row.length < 5 || !row.slice(0, 5).every(Number.isFinite)) return [];
  const [t, o, h, l, c, v] = row as [number, number, number, number, number, unknown];
  return [{ t, o, h, l, c, v: typeof v === 'number' ? v : null }];
}

function readCache(): Map<string, CachedChart> {
  const file = store.loadAux(RECORD_NAME);
  const charts = isRecord(file) && file['v'] === 1 && recordOrEmpty(file['charts']);
  const found = new Map<string, CachedChart>();
  for (const [name, entry] of Object.entries(charts).slice(-MAX_CHARTS))
    if (isRecord(entry) && typeof entry['at'] === 'number' && Array.isArray(entry['p']))
      found.set(name, { at: entry['at'], candles: entry['p'].flatMap(parseCandle) });
  return found;
}

function writeCache(): void {
  const lasting = [...(entries ?? [])].filter(([name, { candles }]) => !name.endsWith('|1s') && candles.length > 0);
  const charts = lasting.map(([name, { at, candles }]) => {
    const p = candles
      .slice(-MAX_STORED_CANDLES)
      .map(({ t, o, h, l, c, v }) => [t, o, h, l, c, v == null ? null : Number(v.toPrecision(6))]);
    return [name, { at, p }];
  });
  store.saveAux(RECORD_NAME, { v: 1, charts: Object.fromEntries(charts) });
}

/**
 * Returns the greatest age in milliseconds at which cached candles are still shown. The longer the candles, the older
 * they may be.
 */
function getMaxCacheAge(candleLengthMs: number): number {
  return candleLengthMs >= HOUR ? 14 * DAY : candleLengthMs >= MINUTE ? 6 * HOUR : 5 * MINUTE;
}

/**
 * Returns the cached candles, or null if there are none or they are too old. `cacheKey` is the instrument's key, "|"
 * and the timeframe.
 */
export function readCachedCandles(cacheKey: string, candleLengthMs: number): Candle[] | null {
  const entry = (entries ??= readCache()).get(cacheKey);
  return entry && !isOlderThan(entry.at, getMaxCacheAge(candleLengthMs)) ? entry.candles : null;
}

export function cacheCandles(cacheKey: string, candles: readonly Candle[]): void {
  entries ??= readCache();
  entries.set(cacheKey, { at: Date.now(), candles: candles.slice(-MAX_CANDLES_IN_MEMORY) });
  const [first] = entries.keys();
  if (first && entries.size > MAX_CHARTS) entries.delete(first);
  clearTimeout(writeTimer);
  writeTimer = setTimeout(writeCache, WRITE_DELAY_MS);
}
