/** Calculates the value and the holdings of the category that the overview shows on a card. */
import { app } from '../../app/app';
import { engine } from '../../diary/engine';
import type { Allocation, Category, Day, DayView, LiveView } from '../../diary/types';
import { type Color, sanitizeColor } from '../../foundation/pictures/colors';
import { sum } from '../../foundation/lists';

/** The number of days in the card's chart, including today. */
const DAYS = 31;
/** Assets worth this many dollars or less are left out of the category's card. */
const MIN_SHOWN_VALUE = 0.005;
const COLORS = ['#2F80FF', '#26A17B', '#F7931A', '#7B61FF', '#E2462B', '#00C2FF'] as const;

/** Returns the selected category, or the cash fund if none is selected or the selected one no longer exists. */
export function getOverviewCardCategory(): Category {
  const selectedCategory = engine.category(engine.get()?.settings.kpiCat ?? '');
  const name = engine.fundName();
  return selectedCategory ?? engine.category(name) ?? { ...engine.fundCat(), name };
}

export function isCashFundCategory({ name }: Pick<Category, 'name'>): boolean {
  return name === engine.fundName();
}

/**
 * Whether all stablecoins count as part of the category. This is so for the cash fund while categories are turned off,
 * because operations may then have put the money into any category.
 */
function countsAllStablecoins(category: Category): boolean {
  return isCashFundCategory(category) && !app.categoriesOn();
}

/**
 * Returns the units of each asset in the category. While categories are turned off, all stablecoins of the portfolio
 * count as part of the cash fund.
 */
function listHoldings(category: Category, allocation: Allocation): [id: string, units: number][] {
  if (!countsAllStablecoins(category)) return Object.entries(allocation[category.name]?.a ?? {});
  const units = new Map<string, number>();
  for (const [assetId, holdingsOfCategory] of Object.values(allocation).flatMap(({ a }) => Object.entries(a))) {
    if (engine.isStablecoin(engine.asset(assetId))) units.set(assetId, (units.get(assetId) ?? 0) + holdingsOfCategory);
  }
  return [...units];
}

export function calculateCategoryValueInDollars(category: Category, view: DayView): number {
  if (!countsAllStablecoins(category)) return view.cats?.[category.name] ?? 0;
  const holdingsOfCategory = listHoldings(category, view.live ? engine.allocNow() : engine.allocAt(view.d));
  return sum(holdingsOfCategory, ([assetId, units]) => units * (view.a?.[assetId]?.p ?? 1));
}

export interface CategoryValueOnDay {
  /** The day, or null for the live value of today. */
  d: Day | null;
  view: DayView;
  /** The category's value in dollars. */
  value: number;
}

let cachedPastDays: { key: string; days: CategoryValueOnDay[] } | null = null;

/**
 * Returns the category's value on the latest days of the diary, at most 31 including today. The values of past days are
 * cached until the diary changes.
 */
export function listRecentDailyCategoryValues(category: Category, live: LiveView): CategoryValueOnDay[] {
  const key = `${engine.rev()} ${live.d} ${app.categoriesOn()} ${category.name}`;
  if (cachedPastDays?.key !== key) {
    const past = engine
      .allViews(live)
      .slice(-DAYS)
      .filter((view) => !view.live);
    cachedPastDays = {
      key,
      days: past.map((view) => ({ d: view.d, view, value: calculateCategoryValueInDollars(category, view) })),
    };
  }
  const last = cachedPastDays.days.at(-1)?.d ?? '';
  return last < live.d
    ? [...cachedPastDays.days, { d: null, view: live, value: calculateCategoryValueInDollars(category, live) }]
    : cachedPastDays.days;
}

export interface AssetWeight {
  ticker: string;
  color: Color;
  weight: number;
}

/**
 * Returns the share of each asset in the category's value as a fraction, the largest first. Assets worth half a cent or
 * less are left out.
 */
export function calculateAssetWeightsInCategory(category: Category, live: LiveView): AssetWeight[] {
  const holdingsOfCategory = listHoldings(category, engine.allocNow()).flatMap(([assetId, units]) => {
    const asset = engine.asset(assetId);
    const value = units * (live.a[assetId]?.p ?? (asset?.kind === 'cash' ? 1 : 0));
    return value > MIN_SHOWN_VALUE ? [{ id: assetId, asset, value }] : [];
  });
  const total = sum(holdingsOfCategory, ({ value }) => value);
  return holdingsOfCategory
    .toSorted((a, b) => b.value - a.value)
    .map(({ id: assetId, asset, value }, i) => ({
      ticker: asset?.ticker || assetId,
      color: sanitizeColor(asset?.color, COLORS[i % COLORS.length]),
      weight: value / total,
    }));
}
