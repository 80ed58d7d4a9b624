import { engine } from '../../diary/engine';
import type { AllocationRow, CompositionItem } from '../../diary/figures/structure';
import { openDoc } from '../../diary/opening/open';
import type { Amounts, LiveView } from '../../diary/types';
import { innerPlan } from '../../forms/plan/shares';

/** A category as every card of the screen sees it. */
export interface Group extends AllocationRow {
  /** False for one that only past days know. */
  known: boolean;
  items: CompositionItem[];
  shares: Amounts;
}

/** The largest first. One that is worth nothing yet holds something (a debt, a coin without a price) is among them. */
export function groupsOf(live: LiveView): Group[] {
  const { rows, total } = engine.allocation(live);
  const parts = engine.composition(live);
  const unlisted = Object.keys(parts)
    .filter((name) => parts[name]?.length && !rows.some((row) => row.name === name))
    .map((name): AllocationRow => {
      const value = live.cats[name] ?? 0;
      const share = total ? value / total : 0;
      return { name, value, share, plan: 0, color: engine.catColor(name), dev: share, planValue: 0, devValue: -value };
    });
  return [...rows, ...unlisted]
    .map((row) => {
      const items = parts[row.name] ?? [];
      return {
        ...row,
        known: engine.category(row.name) !== null,
        items,
        shares: innerPlan(openDoc(), row.name, items),
      };
    })
    .toSorted((a, b) => b.value - a.value);
}
