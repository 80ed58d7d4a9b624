/**
 * Compares the value of each category with its target share of the portfolio, and lists the assets that each category
 * holds.
 */
import { getViewOrLastClosingPrice } from '../days/live-view';
import { UNIT_EPSILON } from '../ledger/allocation';
import type { ComputedDiary } from '../document/computed-diary';
import { getCategoryColor, findCategory } from '../document/categories';
import { isCombinedPortfolio } from '../registry/portfolio-kind';
import type { DayView, Diary, LiveView } from '../types';
import { sum } from '../../foundation/lists';

/**
 * A category isn't listed if its value is at most this many dollars, positive or negative, unless it has a target
 * share.
 */
const MIN_SHOWN_VALUE = 0.004;

/** A category compared with its target share. */
export interface AllocationRow {
  name: string;
  value: number;
  share: number;
  /** The target share, 0 to 1. */
  plan: number;
  color: string;
  manual?: boolean;
  fund?: boolean;
  /** The actual share less the target share. */
  dev: number;
  planValue: number;
  /** The target value less the current value, in dollars. Negative if the category is above its target. */
  devValue: number;
}

export interface CompositionItem {
  kind: 'asset';
  id: string;
  q: number;
  p: number;
  v: number;
}

/**
 * Whether a sum of shares counts as 100 %. A small difference is allowed, because shares that a user typed may be
 * rounded.
 */
export function isHundredPercent(fraction: number): boolean {
  return Math.abs(fraction - 1) <= 0.001 + 1e-12;
}

/**
 * Returns the sum of target shares that counts as 100 %: their own sum if only rounding keeps it from that. Three
 * shares of 33.3 % then stand for thirds. Otherwise all three would always be above their target.
 */
export function getWholeShare(targetShares: readonly number[]): number {
  const total = sum(targetShares);
  return isHundredPercent(total) ? total : 1;
}

/**
 * Whether the target shares of categories may be used. This is always so in an ordinary portfolio. A combined portfolio
 * takes them from several portfolios, and the user can't edit them there, so they must add up to 100 %.
 */
export function arePlannedWeightsUsable(doc: Diary, plannedWeights: readonly number[]): boolean {
  return !isCombinedPortfolio(doc) || isHundredPercent(sum(plannedWeights));
}

const isShown = (value: number): boolean => Math.abs(value) > MIN_SHOWN_VALUE;

/**
 * Compares the value of each category on a day with its target share. Categories with neither a value nor a target
 * share are left out, and deleted categories come last. A category that owes more than it holds has a negative value.
 */
export function compareAllocationWithPlan(
  { doc }: ComputedDiary,
  view: DayView | null,
): { total: number; rows: AllocationRow[] } {
  const values = new Map(Object.entries(view?.cats ?? {}));
  const total = sum([...values.values()]);
  const wholeShare = getWholeShare(doc.categories.map(({ plan }) => plan || 0));
  const row = (name: string, plan: number): AllocationRow => {
    const value = values.get(name) ?? 0;
    const share = total > 0 ? value / total : 0;
    const planValue = (plan / wholeShare) * Math.max(0, total);
    return {
      name,
      value,
      share,
      plan,
      color: getCategoryColor(doc, name),
      dev: share - plan,
      planValue,
      devValue: planValue - value,
    };
  };
  const planned = arePlannedWeightsUsable(
    doc,
    doc.categories.map(({ plan }) => plan || 0),
  );
  const own = doc.categories
    .map((one) => ({ ...one, plan: planned ? one.plan || 0 : 0 }))
    .filter(({ name, plan }) => plan || isShown(values.get(name) ?? 0))
    .map(({ name, plan, manual, fund }) => ({ ...row(name, plan), manual: Boolean(manual), fund: Boolean(fund) }));
  const others = [...values]
    .filter(([name, value]) => isShown(value) && !findCategory(doc, name))
    .map(([name]) => row(name, 0));
  return { total, rows: [...own, ...others] };
}

/**
 * The assets that each category holds now, the most valuable first. `view` provides only the prices: even with the view
 * of a past day, the current holdings are returned.
 */
export function listAssetsByCategory(
  { index, ledger }: ComputedDiary,
  view?: DayView | LiveView | null,
): Record<string, CompositionItem[]> {
  const price = (id: string): number => getViewOrLastClosingPrice(index, view ?? {}, id);
  const parts: Record<string, CompositionItem[]> = Object.create(null);
  for (const [cat, { a }] of Object.entries(ledger.finalState.alloc)) {
    parts[cat] = Object.entries(a)
      .filter(([, q]) => Math.abs(q) > UNIT_EPSILON)
      .map(([id, q]): CompositionItem => ({ kind: 'asset', id, q, p: price(id), v: q * price(id) }))
      .toSorted((a1, b1) => b1.v - a1.v);
  }
  return parts;
}
