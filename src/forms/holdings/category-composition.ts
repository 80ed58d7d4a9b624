/**
 * Changes which assets a category holds, with one operation. If this changes the category's value, the difference is
 * taken from or added to the cash fund, or counts as income or as money from outside.
 */
import { ensureBuiltInStablecoin, isDollarEquivalent, findAssetInDiary } from '../../diary/document/assets';
import { createAmounts } from '../../diary/document/computed-diary';
import { getCashFundName, isBotCategoryName } from '../../diary/document/categories';
import { formatTimeOfDay } from '../../diary/document/moments';
import { MONEY_EPSILON } from '../../diary/ledger/allocation';
import type { Amounts, Category, Diary, NewOperation } from '../../diary/types';
import type { Shortage } from '../draft/shortage';
import {
  type HoldingsChange,
  calculateCurrentHoldingsByCategory,
  getNextOperationTime,
  type ChangeContext,
} from './holdings-change';
import { sum } from '../../foundation/lists';

/** Smaller differences in quantity don't count as a change, because a field shows only eight decimals. */
const UNIT_PRECISION = 1e-8;

export function getCompositionDifferenceSource({
  diffSource: stored,
  name,
  manual,
}: Category): NonNullable<Category['diffSource']> {
  return stored ?? (manual || isBotCategoryName(name) ? 'income' : 'fund');
}

/** Returns the assets whose units the user has changed since the editor was opened, with their new units. */
export function findNewUnitsOfChangedAssets(
  unitsBefore: Readonly<Amounts>,
  unitsAfter: Readonly<Amounts>,
): Map<string, number> {
  const changed = new Map<string, number>();
  for (const id of Object.keys({ ...unitsBefore, ...unitsAfter })) {
    const units = unitsAfter[id] ?? 0;
    if (Math.abs(units - (unitsBefore[id] ?? 0)) >= UNIT_PRECISION) changed.set(id, units);
  }
  return changed;
}

function sumStablecoins(doc: Diary, fund: Readonly<Amounts>, price: (id: string) => number): number {
  const stables = Object.entries(fund).filter(([id]) => id === 'USDT' || isDollarEquivalent(findAssetInDiary(doc, id)));
  return sum(stables, ([id, q]) => q * (price(id) || 1));
}

/**
 * Prepares the operation that changes which assets a category holds. If the cash fund has too little money for the
 * change, only the shortage is returned, in `short`. Assets that the user didn't change keep their current units,
 * because a reward may have come while the editor was open. `source` tells where the difference in value comes from.
 */
export function prepareCompositionChange(
  context: ChangeContext,
  category: Category,
  changedUnits: ReadonlyMap<string, number>,
  source = getCompositionDifferenceSource(category),
): HoldingsChange | { short: Shortage } {
  if (changedUnits.size === 0) return { ops: [] };
  const { doc, now } = context;
  const price = (id: string): number => (id === 'USDT' ? 1 : context.price(id));
  const alloc = calculateCurrentHoldingsByCategory(context);
  const fund = getCashFundName(doc);
  const [held, fundHoldings] = [createAmounts(alloc[category.name]?.a), createAmounts(alloc[fund]?.a)];

  const addedValue = sum([...changedUnits], ([id, units]) => (units - (held[id] ?? 0)) * price(id));
  const fundTakesPart = source === 'fund' && category.name !== fund && Math.abs(addedValue) >= MONEY_EPSILON;
  const availableDollars = sumStablecoins(doc, fundHoldings, price);
  if (fundTakesPart && addedValue > Math.max(0, availableDollars) + 1e-6) {
    return { short: { tk: '$', have: availableDollars, need: addedValue, c: fund, money: true } };
  }

  const parts = createAmounts(held);
  for (const [id, units] of changedUnits) {
    if (units) parts[id] = units;
    else delete parts[id];
  }
  const prices = createAmounts();
  for (const id of Object.keys({ ...held, ...parts, ...fundHoldings })) prices[id] = price(id);
  const op: NewOperation = {
    ...getNextOperationTime(context),
    time: formatTimeOfDay(now),
    type: 'compose',
    cat: category.name,
    parts,
    changed: Object.fromEntries(changedUnits),
    source,
    prices,
  };
  return { ops: [op], ...(fundTakesPart && { records: (diary) => void ensureBuiltInStablecoin(diary, 'USDT') }) };
}
