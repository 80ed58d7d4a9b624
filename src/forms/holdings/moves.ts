/** Moves units of assets between categories, or out of the portfolio. */
import { formatTimeOfDay } from '../../diary/document/moments';
import type { Allocation, NewOperation, Stake } from '../../diary/types';
import { T } from '../../foundation/i18n';
import {
  type HoldingsChange,
  calculateCurrentHoldingsByCategory,
  getNextOperationTime,
  type ChangeContext,
} from './holdings-change';
import {
  listStakesEndedByMissingUnits,
  hasNonZeroUnits,
  type CategoryHolding,
  createWriteOffWithdrawals,
} from './write-off';
import { sum } from '../../foundation/lists';

export function getHoldingsInCategory(allocation: Allocation, category: string): CategoryHolding[] {
  return Object.entries(allocation[category]?.a ?? {})
    .map(([id, q]) => ({ cat: category, id, q }))
    .filter(hasNonZeroUnits);
}

export function getCategoryHoldingsOfAsset(allocation: Allocation, assetId: string): CategoryHolding[] {
  return Object.entries(allocation)
    .map(([cat, { a }]) => ({ cat, id: assetId, q: a[assetId] ?? 0 }))
    .filter(hasNonZeroUnits);
}

function createReallocation({ cat, id, q }: CategoryHolding, toCat: string) {
  return { type: 'realloc', asset: id, qty: q, fromCat: cat, toCat } as const;
}

/**
 * Creates operations that clear a category's debt, which is a negative number of units. Categories that hold the asset
 * pay the debt, beginning with `targetCategory`. If they hold too little, the rest becomes a debt of `targetCategory`.
 */
function createDebtMoves(
  alloc: Allocation,
  { cat, id, q }: CategoryHolding,
  targetCategory: string,
): Omit<NewOperation, 'd'>[] {
  const holdings = getCategoryHoldingsOfAsset(alloc, id).toSorted(
    (a, b) => Number(b.cat === targetCategory) - Number(a.cat === targetCategory),
  );
  const ops: Omit<NewOperation, 'd'>[] = [];
  let remainingDebt = -q;
  for (const holder of holdings) {
    const givenHolding = { ...holder, q: Math.min(remainingDebt, holder.q) };
    if (givenHolding.q <= 0 || !hasNonZeroUnits(givenHolding)) continue;
    ops.push(createReallocation(givenHolding, cat));
    remainingDebt -= givenHolding.q;
  }
  if (!hasNonZeroUnits({ cat, id, q: remainingDebt })) return ops;
  const ownDebt = Math.min(0, alloc[targetCategory]?.a[id] ?? 0);
  return [
    ...ops,
    { type: 'adjust', asset: id, cat, value: 0 },
    { type: 'adjust', asset: id, cat: targetCategory, value: ownDebt - remainingDebt },
  ];
}

/** Creates operations that move holdings to another category. The portfolio's total doesn't change. */
export function createMoveOperations(
  context: ChangeContext,
  holdings: readonly CategoryHolding[],
  targetCategory: string,
  note?: string,
): NewOperation[] {
  const moment = getNextOperationTime(context);
  return holdings
    .flatMap((holding) =>
      holding.q > 0
        ? [createReallocation(holding, targetCategory)]
        : createDebtMoves(calculateCurrentHoldingsByCategory(context), holding, targetCategory),
    )
    .map((op) => ({ ...op, ...moment, ...(note && { note }) }));
}

function addTimeOfDay(ops: readonly NewOperation[], { now }: ChangeContext): NewOperation[] {
  return ops.map((op) => ({ ...op, time: formatTimeOfDay(now) }));
}

export function prepareMoveToCategory(
  context: ChangeContext,
  holding: CategoryHolding,
  targetCategory: string,
  note?: string,
): HoldingsChange {
  return { ops: addTimeOfDay(createMoveOperations(context, [holding], targetCategory, note), context) };
}

/**
 * Finds what a category holds, so that these units can be removed from the portfolio. `parts` contains the units of
 * each asset, which are negative for a debt. If `onlyAsset` is given, `parts` contains only this asset. `stakes`
 * contains changed copies of the stakes that end because too few units remain for them.
 */
export function findCategoryHoldingsToWriteOff(
  context: ChangeContext,
  category: string,
  onlyAsset?: string,
): { parts: CategoryHolding[]; stakes: Stake[] } {
  const isLeaving = ({ id }: CategoryHolding): boolean => onlyAsset === undefined || id === onlyAsset;
  const alloc = calculateCurrentHoldingsByCategory(context);
  const stakes = getHoldingsInCategory(alloc, category)
    .filter((holding) => isLeaving(holding) && holding.q > 0)
    .flatMap(({ id, q }) =>
      listStakesEndedByMissingUnits(
        context,
        id,
        sum(getCategoryHoldingsOfAsset(alloc, id), (holding) => holding.q) - q,
      ),
    );
  return {
    parts: getHoldingsInCategory(
      stakes.length > 0 ? calculateCurrentHoldingsByCategory(context, stakes) : alloc,
      category,
    ).filter(isLeaving),
    stakes,
  };
}

export function prepareAssetWriteOff(context: ChangeContext, category: string, assetId: string): HoldingsChange {
  const { parts: holdings, stakes } = findCategoryHoldingsToWriteOff(context, category, assetId);
  return {
    ops: addTimeOfDay(createWriteOffWithdrawals(context, holdings, T('Удалено из «{c}»', { c: T(category) })), context),
    stakes,
  };
}
