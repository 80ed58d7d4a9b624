/** Units go to another category, or out of one. */
import { hhmm } from '../../diary/document/moments';
import type { Allocation, NewOp, Stake } from '../../diary/types';
import { T } from '../../foundation/i18n';
import { type HoldingsChange, holdingsOf, momentOfChange, type ChangeContext } from './change';
import { endStakes, isSomething, type Part, writeOff } from './write-off';
import { sum } from '../../foundation/lists';

export function partsIn(alloc: Allocation, cat: string): Part[] {
  return Object.entries(alloc[cat]?.a ?? {})
    .map(([id, q]) => ({ cat, id, q }))
    .filter(isSomething);
}

export function partsOf(alloc: Allocation, id: string): Part[] {
  return Object.entries(alloc)
    .map(([cat, { a }]) => ({ cat, id, q: a[id] ?? 0 }))
    .filter(isSomething);
}

function realloc({ cat, id, q }: Part, toCat: string) {
  return { type: 'realloc', asset: id, qty: q, fromCat: cat, toCat } as const;
}

/** A debt is covered by those who hold the asset, the target first; what nobody holds becomes the target's debt. */
function moveDebt(alloc: Allocation, { cat, id, q }: Part, target: string): Omit<NewOp, 'd'>[] {
  const parts = partsOf(alloc, id).toSorted((a, b) => Number(b.cat === target) - Number(a.cat === target));
  const ops: Omit<NewOp, 'd'>[] = [];
  let owed = -q;
  for (const holder of parts) {
    const given = { ...holder, q: Math.min(owed, holder.q) };
    if (given.q <= 0 || !isSomething(given)) continue;
    ops.push(realloc(given, cat));
    owed -= given.q;
  }
  if (!isSomething({ cat, id, q: owed })) return ops;
  const ownDebt = Math.min(0, alloc[target]?.a[id] ?? 0);
  return [
    ...ops,
    { type: 'adjust', asset: id, cat, value: 0 },
    { type: 'adjust', asset: id, cat: target, value: ownDebt - owed },
  ];
}

/** The portfolio's total stays as it is. */
export function moveParts(standing: ChangeContext, parts: readonly Part[], target: string, note?: string): NewOp[] {
  const moment = momentOfChange(standing);
  return parts
    .flatMap((part) => (part.q > 0 ? [realloc(part, target)] : moveDebt(holdingsOf(standing), part, target)))
    .map((op) => ({ ...op, ...moment, ...(note && { note }) }));
}

function timed(ops: readonly NewOp[], { now }: ChangeContext): NewOp[] {
  return ops.map((op) => ({ ...op, time: hhmm(now) }));
}

export function moveUnits(standing: ChangeContext, part: Part, target: string, note?: string): HoldingsChange {
  return { ops: timed(moveParts(standing, [part], target, note), standing) };
}

/** What a category has to write off of some assets (of all, when none is named), and the stakes that end for it. */
export function partsToWriteOff(
  standing: ChangeContext,
  cat: string,
  only?: string,
): { parts: Part[]; stakes: Stake[] } {
  const isLeaving = ({ id }: Part): boolean => only === undefined || id === only;
  const alloc = holdingsOf(standing);
  const stakes = partsIn(alloc, cat)
    .filter((part) => isLeaving(part) && part.q > 0)
    .flatMap(({ id, q }) => endStakes(standing, id, sum(partsOf(alloc, id), (part) => part.q) - q));
  return { parts: partsIn(stakes.length > 0 ? holdingsOf(standing, stakes) : alloc, cat).filter(isLeaving), stakes };
}

export function dropFromCategory(standing: ChangeContext, cat: string, id: string): HoldingsChange {
  const { parts, stakes } = partsToWriteOff(standing, cat, id);
  return { ops: timed(writeOff(standing, parts, T('Удалено из «{c}»', { c: T(cat) })), standing), stakes };
}
