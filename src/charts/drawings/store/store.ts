/** The drawings of all instruments, in the diary's settings. Every change passes `setDrawings`, and every chart hears of it. */
import { save } from '../../../app/save';
import { emit, on } from '../../../foundation/bus';
import { DAY } from '../../../foundation/time/durations';
import { isNumber, isRecord } from '../../../foundation/type-guards';
import { storeForInstrument, ensureSettingsRecord, readSettingsRecord } from '../../model/settings';
import { type Drawing, isPath, isTimePricePoint } from '../tools/drawing';
import { DEF, isToolId } from '../tools/tools';

const MAX_DRAW = 150;
const CHANGED = 'drawings:changed';
/** A month, as the bounds of a drawing count it. */
export const MONTH = 30 * DAY;

/** It has all that its tool needs. What hasn't is passed over, and stays stored: a newer version may have made it. */
export function isValidDrawing(entry: unknown): entry is Drawing {
  if (!isRecord(entry)) return false;
  const { id, type, a, b, pts, text } = entry;
  if (typeof id !== 'string' || !id || !isToolId(type)) return false;
  if (type === 'brush') return isPath(pts);
  if (type === 'text' && typeof text !== 'string') return false;
  return isTimePricePoint(a) && (DEF[type].pts === 1 || isTimePricePoint(b));
}

/** The list as it is stored, with whatever stands in it. */
export function getStoredDrawings(key: string): readonly unknown[] {
  const list = readSettingsRecord('chartDraw')[key];
  return Array.isArray(list) ? list : [];
}

/** The drawings of an instrument, the oldest first. */
export function drawings(key: string): Drawing[] {
  return getStoredDrawings(key).filter(isValidDrawing);
}

export function findDrawing(key: string, id: string | null | undefined): Drawing | null {
  return getStoredDrawings(key).find((entry): entry is Drawing => isValidDrawing(entry) && entry.id === id) ?? null;
}

/** Of too many, the oldest go. */
export function setDrawings(key: string, list: readonly unknown[]): void {
  if (list.length > 0) storeForInstrument('chartDraw', key, list.slice(-MAX_DRAW));
  else delete ensureSettingsRecord('chartDraw')[key];
  save();
  emit(CHANGED, key);
}

/** Answers what ends the listening. */
export function onDrawingsChange(key: string, listener: () => void): () => void {
  return on(CHANGED, (changed) => {
    if (changed === key) listener();
  });
}

/** Whether a chart with candles so long shows it; one that doesn't tell their length shows all. */
export function isShownOnTimeframe({ minTf, maxTf }: Drawing, tfMs: number | null | undefined): boolean {
  if (!tfMs) return true;
  const length = tfMs >= 28 * DAY && tfMs <= 31 * DAY ? MONTH : tfMs;
  return !(isNumber(minTf) && length < minTf) && !(isNumber(maxTf) && maxTf > 0 && length > maxTf);
}
