/** The plan inside a category: the planned weight of each asset. */
import { findAssetInDiary } from '../../diary/document/assets';
import { createAmounts } from '../../diary/document/computed-diary';
import {
  type AllocationRow,
  type CompositionItem,
  arePlannedWeightsUsable,
  getWholeShare,
  isHundredPercent,
} from '../../diary/figures/structure';
import type { Amounts, Diary } from '../../diary/types';
import { sum } from '../../foundation/lists';
import { round } from '../../foundation/helpers';

export interface AssetPlanRow {
  id: string;
  /** The current value of the asset in the category, in dollars. */
  v: number;
  plan: number;
  target: number;
  share: number;
}

/**
 * Returns the planned weights of a category's assets. Deleted assets are left out, and so are archived ones that the
 * category doesn't hold. In a combined portfolio the result is empty unless the weights add up to 100%.
 */
export function getPlannedAssetWeightsInCategory(
  doc: Diary,
  categoryName: string,
  heldAssets: readonly { id: string }[],
): Amounts {
  const plan = createAmounts();
  for (const [id, share] of Object.entries(doc.subPlans[categoryName] ?? {})) {
    const known = findAssetInDiary(doc, id);
    if (known && (!known.archived || heldAssets.some((item) => item.id === id))) plan[id] = Number(share) || 0;
  }
  return arePlannedWeightsUsable(doc, Object.values(plan)) ? plan : createAmounts();
}

const sortLargestFirst = (valuesById: Map<string, number>): string[] =>
  [...valuesById].toSorted((a, b) => b[1] - a[1]).map(([id]) => id);

/**
 * Compares the planned and the current value of each asset in a category. An asset's planned value is its planned
 * weight times the category's planned value. If the category has no planned value, its current value is used instead.
 */
export function compareAssetValuesWithPlan(
  { plan: planned, planValue, value }: Pick<AllocationRow, 'plan' | 'planValue' | 'value'>,
  plan: Readonly<Amounts>,
  items: readonly Pick<CompositionItem, 'id' | 'v'>[],
): { base: number; sum: number; list: AssetPlanRow[] } {
  const base = planned > 0 ? planValue : value;
  const valueByAsset = new Map<string, number>();
  for (const { id, v } of items) valueByAsset.set(id, (valueByAsset.get(id) ?? 0) + v);
  const shares = new Map(Object.entries(plan));
  const wholeShare = getWholeShare([...shares.values()]);
  const list = [...new Set([...sortLargestFirst(shares), ...sortLargestFirst(valueByAsset)])].map(
    (id): AssetPlanRow => {
      const [v, share] = [valueByAsset.get(id) ?? 0, shares.get(id) ?? 0];
      return { id, v, plan: share, target: (share / wholeShare) * base, share: value > 0 ? v / value : 0 };
    },
  );
  return { base, sum: sum(list, (row) => row.plan), list };
}

/** Converts a weight such as 0.25 to per cent, with at most three decimals. Stored weights have the same precision. */
export function convertWeightToPercent(weight: number): number {
  return Math.round(weight * 100_000) / 1000;
}

export function setPlannedAssetWeightsInCategory(
  doc: Diary,
  categoryName: string,
  percents: Iterable<readonly [id: string, percent: number]>,
): void {
  const plan = createAmounts();
  for (const [id, percent] of percents) if (percent > 0) plan[id] = Math.round(percent * 1000) / 100_000;
  if (Object.keys(plan).length > 0) doc.subPlans[categoryName] = plan;
  else delete doc.subPlans[categoryName];
}

/** Splits 100% into `count` equal percentages. The first one also gets the rest that rounding leaves. */
export function splitPercentEqually(count: number): number[] {
  const each = Math.floor(10_000 / count) / 100;
  return Array.from({ length: count }, (_, index) => (index > 0 ? each : round(100 - each * (count - 1), 2)));
}

/**
 * Returns the planned percentages of a category's assets. Assets without a planned percentage share what is missing to
 * 100%, in proportion to their value. Nothing is missing if the percentages only were rounded, such as three times
 * 33.3%. If no asset has a planned percentage, the result is empty.
 */
export function distributeRemainingPercent(
  percentByAsset: ReadonlyMap<string, number>,
  valueByAsset: ReadonlyMap<string, number>,
): Map<string, number> {
  const shares = new Map(percentByAsset);
  if (percentByAsset.size === 0) return shares;
  const planned = sum([...percentByAsset.values()]);
  const others = [...valueByAsset].filter(([id]) => !percentByAsset.has(id));
  const total = sum(others, ([, v]) => v);
  if (total > 0 && planned < 100 && !isHundredPercent(planned / 100))
    for (const [id, v] of others) shares.set(id, ((100 - planned) * v) / total);
  return shares;
}
