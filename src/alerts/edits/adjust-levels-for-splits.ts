/**
 * Converts price levels of rules and drawings after a share's split: after a split of ten to one, a level of 650 $
 * becomes 65 $.
 */
import { isPriceUnadjustedForSplit } from '../../app/days/split-adjustment';
import { isValidDrawing, storeDrawings, getStoredDrawings } from '../../charts/drawings/store/drawing-store';
import {
  type Drawing,
  getDrawingEnds,
  adjustPriceForSplit,
  adjustPointsForSplit,
  pickDrawingPoints,
} from '../../charts/drawings/tools/drawing';
import { readNestedSettings } from '../../charts/model/chart-settings';
import type { StoredAlertRule } from '../../diary/document/alert-records';
import type { EpochMilliseconds } from '../../diary/types';
import { parseIdTimestamp } from '../../foundation/helpers';
import { TRADINGVIEW } from '../../market/archive/instruments';
import { getSplitEffectiveTime, getShareCountMultiplierSince } from '../../market/archive/splits';
import { candles } from '../../market/candles';
import { getFreshPriceInDollars } from '../check/fresh-prices';
import { listAllAlertRules } from '../rules/rule-list';
import { getRuleAssetOrSubstitute, getWatchedStockTicker } from '../rules/rule-subject';

interface PriceLevel {
  id: string;
  setAt?: EpochMilliseconds;
}

/**
 * Returns how many shares one share has become through splits since the price level was set. Returns 1 if the level is
 * already converted. Returns null if there was no split, or if the current price is needed to decide but isn't known
 * yet.
 */
function findUnadjustedSplitFactor(
  { id, setAt }: PriceLevel,
  instrumentKey: string,
  level: number,
  getPrice: () => number | null,
): number | null {
  const splitFactor = getShareCountMultiplierSince(candles.splits(instrumentKey), setAt ?? parseIdTimestamp(id));
  if (splitFactor === 1) return null;
  if (setAt !== undefined) return splitFactor;
  // Without a stored time, the current price shows whether the level was set before the split.
  const now = getPrice();
  return now && (isPriceUnadjustedForSplit(level, now, splitFactor) ? splitFactor : 1);
}

/**
 * Returns the time that is stored with a price level after its conversion for a share split. This is the current time,
 * or the time of the split if the device's clock is behind. With a time before the split, the level would be converted
 * again and again.
 */
function getAdjustmentTime(instrumentKey: string): EpochMilliseconds {
  return Math.max(Date.now(), ...candles.splits(instrumentKey).map(getSplitEffectiveTime));
}

/**
 * Adjusts the price level of a rule after a share split, and returns whether the rule was changed. If an earlier app
 * version has already adjusted the level, the calculation starts from `asSet`, the level that the user entered.
 */
function adjustRuleLevel(rule: StoredAlertRule): boolean {
  const ticker = rule.type === 'price' && getWatchedStockTicker(rule);
  const level = rule.asSet ?? rule.value;
  if (!ticker || !level) return false;
  const instrumentKey = `${TRADINGVIEW}:${ticker}`;
  const splitFactor = findUnadjustedSplitFactor(rule, instrumentKey, level, () =>
    getFreshPriceInDollars(getRuleAssetOrSubstitute(rule)),
  );
  if (!splitFactor) return false;
  delete rule.asSet;
  Object.assign(rule, {
    value: adjustPriceForSplit(level, splitFactor),
    setAt: getAdjustmentTime(instrumentKey),
    units: (rule.units ?? 1) * splitFactor,
  });
  return true;
}

function adjustDrawing({ asSet, ...drawing }: Drawing, instrumentKey: string): Drawing | null {
  const points = asSet ?? pickDrawingPoints(drawing);
  const [{ v: level }] = getDrawingEnds({ type: drawing.type, ...points });
  const splitFactor = findUnadjustedSplitFactor(
    drawing,
    instrumentKey,
    level,
    () => candles.rows(instrumentKey, '1D').at(-1)?.[4] ?? null,
  );
  if (!splitFactor) return null;
  return {
    ...drawing,
    ...adjustPointsForSplit(points, splitFactor),
    setAt: getAdjustmentTime(instrumentKey),
    units: (drawing.units ?? 1) * splitFactor,
  };
}

function adjustDrawingsOfInstrument(instrumentKey: string): boolean {
  const before = getStoredDrawings(instrumentKey);
  const after = before.map((drawing) => (isValidDrawing(drawing) && adjustDrawing(drawing, instrumentKey)) || drawing);
  const isChanged = after.some((drawing, i) => drawing !== before[i]);
  if (isChanged) storeDrawings(instrumentKey, after);
  return isChanged;
}

/**
 * Converts the price levels of all rules and drawings that were set before a share split. Returns whether anything was
 * changed.
 */
export function adjustAlertsAndDrawingsForSplits(): boolean {
  const split = Object.keys(readNestedSettings('chartDraw')).filter(
    (instrumentKey) => candles.splits(instrumentKey).length > 0,
  );
  return [...listAllAlertRules().map(adjustRuleLevel), ...split.map(adjustDrawingsOfInstrument)].includes(true);
}
