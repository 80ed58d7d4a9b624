/**
 * Converts price levels of rules and drawings after a share's split: after a split of ten to one, a level of 650 $
 * becomes 65 $.
 */
import { isUnadjustedPrice } from '../../app/days/split-adjustment';
import { isValidDrawing, setDrawings, getStoredDrawings } from '../../charts/drawings/store/store';
import {
  type Drawing,
  ends,
  adjustPriceForSplit,
  adjustPointsForSplit,
  pickPoints,
} from '../../charts/drawings/tools/drawing';
import { readSettingsRecord } from '../../charts/model/settings';
import type { StoredAlertRule } from '../../diary/document/alert-records';
import type { EpochMilliseconds } from '../../diary/types';
import { parseIdTimestamp } from '../../foundation/helpers';
import { TRADINGVIEW } from '../../market/archive/instruments';
import { getSplitTime, splitFactorSince } from '../../market/archive/splits';
import { candles } from '../../market/candles';
import { getFreshPrice } from '../check/fresh-prices';
import { list } from '../rules/list';
import { getRuleAsset, getWatchedShare } from '../rules/subjects';

interface Level {
  id: string;
  setAt?: EpochMilliseconds;
}

/**
 * Returns how many units one has become since the level was set. Null when there was no split, or when this can't be
 * decided yet.
 */
function unitsOf({ id, setAt }: Level, key: string, level: number, price: () => number | null): number | null {
  const units = splitFactorSince(candles.splits(key), setAt ?? parseIdTimestamp(id));
  if (units === 1) return null;
  if (setAt !== undefined) return units;
  // Without a stored time, the current price shows whether the level was set before the split.
  const now = price();
  return now && (isUnadjustedPrice(level, now, units) ? units : 1);
}

/** The time is never before the split, since a device whose clock is slow would convert the level again and again. */
function followedAt(key: string): EpochMilliseconds {
  return Math.max(Date.now(), ...candles.splits(key).map(getSplitTime));
}

/**
 * A level with `asSet`, its original value, was converted by an older method and is converted again from that value.
 */
function followRule(rule: StoredAlertRule): boolean {
  const share = rule.type === 'price' && getWatchedShare(rule);
  const level = rule.asSet ?? rule.value;
  if (!share || !level) return false;
  const key = `${TRADINGVIEW}:${share}`;
  const units = unitsOf(rule, key, level, () => getFreshPrice(getRuleAsset(rule)));
  if (!units) return false;
  delete rule.asSet;
  Object.assign(rule, {
    value: adjustPriceForSplit(level, units),
    setAt: followedAt(key),
    units: (rule.units ?? 1) * units,
  });
  return true;
}

function followed({ asSet, ...drawing }: Drawing, key: string): Drawing | null {
  const points = asSet ?? pickPoints(drawing);
  const [{ v: level }] = ends({ type: drawing.type, ...points });
  const units = unitsOf(drawing, key, level, () => candles.rows(key, '1D').at(-1)?.[4] ?? null);
  if (!units) return null;
  return {
    ...drawing,
    ...adjustPointsForSplit(points, units),
    setAt: followedAt(key),
    units: (drawing.units ?? 1) * units,
  };
}

function followDrawings(key: string): boolean {
  const before = getStoredDrawings(key);
  const after = before.map((drawing) => (isValidDrawing(drawing) && followed(drawing, key)) || drawing);
  const isChanged = after.some((drawing, i) => drawing !== before[i]);
  if (isChanged) setDrawings(key, after);
  return isChanged;
}

/** Returns whether any level was changed. */
export function adjustLevelsForSplits(): boolean {
  const split = Object.keys(readSettingsRecord('chartDraw')).filter((key) => candles.splits(key).length > 0);
  return [...list().map(followRule), ...split.map(followDrawings)].includes(true);
}
