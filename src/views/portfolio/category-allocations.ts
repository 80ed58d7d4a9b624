import { listManualCategories } from '../../diary/document/categories';
import { engine } from '../../diary/engine';
import type { AllocationRow, CompositionItem } from '../../diary/figures/structure';
import { requireOpenDiary } from '../../diary/opening/open-diary';
import type { Amounts, LiveView } from '../../diary/types';
import { getPlannedAssetWeightsInCategory } from '../../forms/plan/category-plan';

/** A category with its value, plan and assets, as the cards of the portfolio screen show it. */
export interface CategoryAllocation extends AllocationRow {
  /** False for a category that isn't in the diary's list of categories, for example one from an old report. */
  known: boolean;
  /**
   * Whether the category has a positive value or a planned share. If it has neither, its assets can't be compared with
   * their planned weights.
   */
  weighs: boolean;
  items: CompositionItem[];
  shares: Amounts;
}

/**
 * Lists the categories, the largest value first. Empty categories are left out, unless they have a planned share or are
 * valued by hand.
 */
export function listCategoryAllocations(live: LiveView): CategoryAllocation[] {
  const { rows, total } = engine.allocation(live);
  const composition = engine.composition(live);
  const otherNames = new Set([
    ...Object.keys(composition).filter((name) => composition[name]?.length),
    ...listManualCategories(requireOpenDiary()),
  ]);
  const unlisted = [...otherNames]
    .filter((name) => !rows.some((row) => row.name === name))
    .map((name): AllocationRow => {
      const value = live.cats[name] ?? 0;
      const share = total ? value / total : 0;
      return { name, value, share, plan: 0, color: engine.catColor(name), dev: share, planValue: 0, devValue: -value };
    });
  return [...rows, ...unlisted]
    .map((row) => {
      const items = composition[row.name] ?? [];
      return {
        ...row,
        known: engine.category(row.name) !== null,
        weighs: rows.includes(row) && (row.plan > 0 || row.value > 0),
        items,
        shares: getPlannedAssetWeightsInCategory(requireOpenDiary(), row.name, items),
      };
    })
    .toSorted((a, b) => b.value - a.value);
}
