/** Moves units of assets between categories, or out of the portfolio. */
import { hhmm } from '../../diary/document/moments';
import type { Allocation, NewOperation, Stake } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { type HoldingsChange, calculateAllocation, getChangeTime, type ChangeContext } from './change';
import { endStakes, isAboveDust, type CategoryHolding, writeOff } from './write-off';
import { sum } from '../../foundation/lists';

export function getHoldingsInCategory(alloc: Allocation, cat: string): CategoryHolding[] {
  return Object.entries(alloc[cat]?.a ?? {})
    .map(([id, q]) => ({ cat, id, q }))
    .filter(isAboveDust);
}

export function getHoldingsOfAsset(alloc: Allocation, id: string): CategoryHolding[] {
  return Object.entries(alloc)
    .map(([cat, { a }]) => ({ cat, id, q: a[id] ?? 0 }))
    .filter(isAboveDust);
}

function realloc({ cat, id, q }: CategoryHolding, toCat: string) {
  return { type: 'realloc', asset: id, qty: q, fromCat: cat, toCat } as const;
}

/**
 * Moves a negative number of units. Categories that hold the asset cover the debt, beginning with the target. Anything
 * that remains becomes a debt of the target.
 */
function moveDebt(alloc: Allocation, { cat, id, q }: CategoryHolding, target: string): Omit<NewOperation, 'd'>[] {
  const parts = getHoldingsOfAsset(alloc, id).toSorted((a, b) => Number(b.cat === target) - Number(a.cat === target));
  const ops: Omit<NewOperation, 'd'>[] = [];
  let owed = -q;
  for (const holder of parts) {
    const given = { ...holder, q: Math.min(owed, holder.q) };
    if (given.q <= 0 || !isAboveDust(given)) continue;
    ops.push(realloc(given, cat));
    owed -= given.q;
  }
  if (!isAboveDust({ cat, id, q: owed })) return ops;
  const ownDebt = Math.min(0, alloc[target]?.a[id] ?? 0);
  return [
    ...ops,
    { type: 'adjust', asset: id, cat, value: 0 },
    { type: 'adjust', asset: id, cat: target, value: ownDebt - owed },
  ];
}

/** Creates operations that move holdings to another category. The portfolio's total doesn't change. */
export function createMoveOperations(
  standing: ChangeContext,
  parts: readonly CategoryHolding[],
  target: string,
  note?: string,
): NewOperation[] {
  const moment = getChangeTime(standing);
  return parts
    .flatMap((part) => (part.q > 0 ? [realloc(part, target)] : moveDebt(calculateAllocation(standing), part, target)))
    .map((op) => ({ ...op, ...moment, ...(note && { note }) }));
}

function timed(ops: readonly NewOperation[], { now }: ChangeContext): NewOperation[] {
  return ops.map((op) => ({ ...op, time: hhmm(now) }));
}

export function prepareMove(
  standing: ChangeContext,
  part: CategoryHolding,
  target: string,
  note?: string,
): HoldingsChange {
  return { ops: timed(createMoveOperations(standing, [part], target, note), standing) };
}

/**
 * Returns which units of a category have to be withdrawn, and which stakes end with them. Without `onlyAsset` all its
 * assets are included.
 */
export function findHoldingsToWriteOff(
  standing: ChangeContext,
  cat: string,
  only?: string,
): { parts: CategoryHolding[]; stakes: Stake[] } {
  const isLeaving = ({ id }: CategoryHolding): boolean => only === undefined || id === only;
  const alloc = calculateAllocation(standing);
  const stakes = getHoldingsInCategory(alloc, cat)
    .filter((part) => isLeaving(part) && part.q > 0)
    .flatMap(({ id, q }) => endStakes(standing, id, sum(getHoldingsOfAsset(alloc, id), (part) => part.q) - q));
  return {
    parts: getHoldingsInCategory(stakes.length > 0 ? calculateAllocation(standing, stakes) : alloc, cat).filter(
      isLeaving,
    ),
    stakes,
  };
}

export function prepareAssetWriteOff(standing: ChangeContext, cat: string, id: string): HoldingsChange {
  const { parts, stakes } = findHoldingsToWriteOff(standing, cat, id);
  return { ops: timed(writeOff(standing, parts, T('Удалено из «{c}»', { c: T(cat) })), standing), stakes };
}
