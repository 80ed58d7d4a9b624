/**
 * The drawings of all instruments, which are stored in the diary's settings. To change them while charts are open, call
 * `storeDrawings`, which notifies the charts.
 */
import { saveDiaryLater } from '../../../app/save';
import { emit, on } from '../../../foundation/bus';
import { DAY } from '../../../foundation/time/durations';
import { isFiniteNumber, isRecord } from '../../../foundation/type-guards';
import { setInstrumentSetting, ensureNestedSettings, readNestedSettings } from '../../model/chart-settings';
import { type Drawing, isBrushPath, isTimePricePoint } from '../tools/drawing';
import { DRAWING_TOOLS, isToolId } from '../tools/drawing-tools';

/** How many drawings are stored for an instrument. If there are more, the oldest are removed. */
const MAX_DRAWINGS = 150;
const DRAWINGS_CHANGED = 'drawings:changed';
/**
 * The monthly timeframe in milliseconds, as stored in a drawing's `minTf` and `maxTf`. These are the shortest and
 * longest timeframes on which the drawing is shown.
 */
export const MONTH_TIMEFRAME = 30 * DAY;

/**
 * Whether an entry has everything that its tool needs. Invalid entries aren't shown, but stay stored, because a newer
 * version of the app may have created them.
 */
export function isValidDrawing(entry: unknown): entry is Drawing {
  if (!isRecord(entry)) return false;
  const { id, type, a, b, pts, text } = entry;
  if (typeof id !== 'string' || !id || !isToolId(type)) return false;
  if (type === 'brush') return isBrushPath(pts);
  if (type === 'text' && typeof text !== 'string') return false;
  return isTimePricePoint(a) && (DRAWING_TOOLS[type].pts === 1 || isTimePricePoint(b));
}

/** Returns all stored drawings of an instrument, including invalid entries. */
export function getStoredDrawings(instrumentKey: string): readonly unknown[] {
  const list = readNestedSettings('chartDraw')[instrumentKey];
  return Array.isArray(list) ? list : [];
}

/** Returns the valid drawings of an instrument, the oldest first. */
export function listDrawings(instrumentKey: string): Drawing[] {
  return getStoredDrawings(instrumentKey).filter(isValidDrawing);
}

export function findDrawing(instrumentKey: string, id: string | null | undefined): Drawing | null {
  return (
    getStoredDrawings(instrumentKey).find((entry): entry is Drawing => isValidDrawing(entry) && entry.id === id) ?? null
  );
}

/** Stores the drawings of an instrument. If there are too many, the oldest are removed. */
export function storeDrawings(instrumentKey: string, list: readonly unknown[]): void {
  if (list.length > 0) setInstrumentSetting('chartDraw', instrumentKey, list.slice(-MAX_DRAWINGS));
  else delete ensureNestedSettings('chartDraw')[instrumentKey];
  saveDiaryLater();
  emit(DRAWINGS_CHANGED, instrumentKey);
}

/**
 * Calls the listener when `storeDrawings` has stored drawings of this instrument. Returns a function that unsubscribes
 * the listener.
 */
export function onDrawingsChange(instrumentKey: string, listener: () => void): () => void {
  return on(DRAWINGS_CHANGED, (changed) => {
    if (changed === instrumentKey) listener();
  });
}

/** Whether a drawing is visible on a chart with this length of candles. If the length is unknown, all drawings are. */
export function isDrawingShownOnTimeframe(
  { minTf: minTimeframeMs, maxTf: maxTimeframeMs }: Drawing,
  candleLengthMs: number | null | undefined,
): boolean {
  if (!candleLengthMs) return true;
  const length = candleLengthMs >= 28 * DAY && candleLengthMs <= 31 * DAY ? MONTH_TIMEFRAME : candleLengthMs;
  return (
    !(isFiniteNumber(minTimeframeMs) && length < minTimeframeMs) &&
    !(isFiniteNumber(maxTimeframeMs) && maxTimeframeMs > 0 && length > maxTimeframeMs)
  );
}
