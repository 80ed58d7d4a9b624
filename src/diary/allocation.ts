import { amounts } from './book';
import type { DocIndex } from './doc-index';
import type { Allocation, Amounts, LedgerState, Move } from './types';

/** Fewer units than this are none. */
export const DUST = 1e-12;
/** Fewer dollars than this are none. */
export const NO_MONEY = 1e-9;

/** Dollars without the crumbs that sums of fractions leave. */
export function withoutCrumbs(amount: number): number {
  return Math.abs(amount) < NO_MONEY ? 0 : amount;
}

export type PriceOf = (id: string) => number;

export function unitsIn(alloc: Allocation, cat: string, id: string): number {
  return alloc[cat]?.a[id] ?? 0;
}

/** Units that come into a category from outside the portfolio, or leave it when they are below zero. */
export function entering(cat: string, id: string, units: number): Move {
  return units < 0 ? { id, units: -units, from: cat, to: null } : { id, units, from: null, to: cat };
}

function addUnits(alloc: Allocation, cat: string, id: string, units: number): void {
  const entry = alloc[cat] ??= { a: amounts() };
  const now = (entry.a[id] ?? 0) + units;
  if (Math.abs(now) < DUST) delete entry.a[id];
  else entry.a[id] = now;
}

export function moveInAlloc(alloc: Allocation, { id, units, from, to }: Move): void {
  if (from !== null) addUnits(alloc, from, id, -units);
  if (to !== null) addUnits(alloc, to, id, units);
}

/** Every change of holdings goes through here. */
export function moveUnits(state: LedgerState, move: Move): void {
  moveInAlloc(state.alloc, move);
  if (move.from !== null && move.to !== null) return;
  const held = (state.q[move.id] ?? 0) + (move.to === null ? -move.units : move.units);
  state.q[move.id] = Math.abs(held) < DUST ? 0 : held;
}

/** What the moves did to the holdings: units by asset, moves between categories left out. */
export function unitChanges(moves: readonly Move[]): Map<string, number> {
  const changes = new Map<string, number>();
  for (const { id, units, from, to } of moves) {
    if (from === null || to === null) changes.set(id, (changes.get(id) ?? 0) + (to === null ? -units : units));
  }
  return changes;
}

export function catValue(entry: { a: Amounts } | null | undefined, priceOf: PriceOf): number {
  let worth = 0;
  if (entry) for (const id in entry.a) worth += (entry.a[id] ?? 0) * (priceOf(id) || 0);
  return worth;
}

export function catValues(alloc: Allocation, priceOf: PriceOf): Amounts {
  const values = amounts();
  for (const cat in alloc) values[cat] = catValue(alloc[cat], priceOf);
  return values;
}

/** The categories that give units when the first lacks them; those valued by hand come last. */
function givers(index: DocIndex, alloc: Allocation, id: string, first: string): Set<string> {
  const manual = new Set(index.doc.categories.filter(category => category.manual).map(category => category.name));
  const others = Object.keys(alloc);
  return new Set([
    first, index.home(id), index.fund,
    ...others.filter(cat => !manual.has(cat)), ...others.filter(cat => manual.has(cat)),
  ]);
}

/**
 * Units that come into the portfolio or leave it through a category (the asset's own when none is named).
 * What the category lacks is taken from others; what nobody holds leaves it below zero.
 */
export function throughCategory(index: DocIndex, alloc: Allocation, id: string, units: number, cat?: string | null): Move[] {
  const first = cat || index.home(id);
  if (!units || !id) return [];
  if (unitsIn(alloc, first, id) + units >= -DUST || units > 0) return [entering(first, id, units)];

  const moves: Move[] = [];
  let missing = -units;
  for (const giver of givers(index, alloc, id, first)) {
    const given = Math.min(missing, Math.max(0, unitsIn(alloc, giver, id)));
    if (given > 0) moves.push(entering(giver, id, -given));
    missing -= given;
    if (missing <= DUST) return moves;
  }
  return [...moves, entering(first, id, -missing)];
}

/** Moves a dollar amount between categories: stablecoins first, then the largest holdings; the rest as a debt in USDT. */
export function valueMoves(
  index: DocIndex, alloc: Allocation, from: string, to: string, amount: number, priceOf: PriceOf,
): Move[] {
  if (!(amount > 0)) return [];
  const rank = (id: string): number => (id === 'USDT' ? 0 : index.isStable(id) ? 1 : 2);
  const held = Object.entries(alloc[from]?.a ?? {})
    .map(([id, units]) => ({ id, units, price: priceOf(id) }))
    .filter(({ units, price }) => units > 0 && price > 0)
    .toSorted((a, b) => rank(a.id) - rank(b.id) || b.units * b.price - a.units * a.price);

  const moves: Move[] = [];
  let left = amount;
  for (const { id, units, price } of held) {
    if (left <= NO_MONEY) break;
    const moved = Math.min(units, left / price);
    moves.push({ id, units: moved, from, to });
    left -= moved * price;
  }
  if (left > NO_MONEY) moves.push({ id: 'USDT', units: left, from, to });
  return moves;
}
