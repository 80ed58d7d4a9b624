import { amounts } from '../document/book';
import type { DocIndex } from '../document/doc-index';
import type { Roles } from '../document/roles';
import type { Allocation, Amounts, LedgerState, Move } from '../types';

/** Fewer units than this are none. */
export const DUST = 1e-12;
/** Fewer dollars than this are none. */
export const MONEY_EPSILON = 1e-9;

/** Dollars without the crumbs that sums of fractions leave. */
export function snapToZero(amount: number): number {
  return Math.abs(amount) < MONEY_EPSILON ? 0 : amount;
}

export type PriceOf = (id: string) => number;

export function unitsIn(alloc: Allocation, cat: string, id: string): number {
  return alloc[cat]?.a[id] ?? 0;
}

/** Units that come into a category from outside the portfolio, or leave it when they are below zero. */
export function externalMove(cat: string, id: string, units: number): Move {
  return units < 0 ? { id, units: -units, from: cat, to: null } : { id, units, from: null, to: cat };
}

function addUnits(alloc: Allocation, cat: string, id: string, units: number): void {
  const entry = (alloc[cat] ??= { a: amounts() });
  const now = (entry.a[id] ?? 0) + units;
  if (Math.abs(now) < DUST) delete entry.a[id];
  else entry.a[id] = now;
}

export function moveInAlloc(alloc: Allocation, { id, units, from, to }: Move): void {
  if (from !== null) addUnits(alloc, from, id, -units);
  if (to !== null) addUnits(alloc, to, id, units);
}

export function moveInUnits(q: Amounts, { id, units, from, to }: Move): void {
  if (from !== null && to !== null) return;
  const held = (q[id] ?? 0) + (to === null ? -units : units);
  q[id] = Math.abs(held) < DUST ? 0 : held;
}

/** Every change of holdings goes through here. */
export function moveUnits(state: LedgerState, move: Move): void {
  moveInAlloc(state.alloc, move);
  moveInUnits(state.q, move);
}

/** How many units moves of one asset take along. */
export function movedUnits(moves: readonly Move[]): number {
  return moves.reduce((sum, { units }) => sum + units, 0);
}

function changesHoldings({ from, to }: Move): boolean {
  return from === null || to === null;
}

/** What the moves did to the holdings of an asset; moves between categories are left out. */
export function unitChange(moves: readonly Move[], id: string): number {
  let change = 0;
  for (const move of moves) {
    if (move.id === id && changesHoldings(move)) change += move.to === null ? -move.units : move.units;
  }
  return change;
}

/** Tells that for every asset, in the order in which they first came or went. */
export function eachUnitChange(moves: readonly Move[], hear: (id: string, change: number) => void): void {
  for (let at = 0; at < moves.length; at++) {
    const move = moves[at];
    if (!move || !changesHoldings(move)) continue;
    let first = 0;
    while (moves[first]?.id !== move.id || !changesHoldings(moves[first] ?? move)) first++;
    if (first === at) hear(move.id, unitChange(moves, move.id));
  }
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

/** Takes units out of categories, one after the other, as far as they hold any; answers how many are still missing. */
function takeFrom(cats: readonly string[], alloc: Allocation, id: string, units: number, moves: Move[]): number {
  let missing = units;
  for (const cat of cats) {
    if (missing <= DUST) break;
    const held = moves.some(({ from }) => from === cat) ? 0 : unitsIn(alloc, cat, id);
    if (held <= 0) continue;
    const given = Math.min(missing, held);
    moves.push(externalMove(cat, id, -given));
    missing -= given;
  }
  return missing;
}

/**
 * Takes units wherever they lie: from the given category, the asset's own, the fund, then from the others,
 * those valued by hand last. No category goes below zero.
 */
export function takenUnits(roles: Roles, alloc: Allocation, id: string, units: number, first: string): Move[] {
  const moves: Move[] = [];
  const missing = takeFrom([first, roles.home(id), roles.fund], alloc, id, units, moves);
  if (missing > DUST) {
    const byHand = (cat: string): number => Number(roles.isManual(cat));
    takeFrom(
      Object.keys(alloc).toSorted((a, b) => byHand(a) - byHand(b)),
      alloc,
      id,
      missing,
      moves,
    );
  }
  return moves;
}

/**
 * Units that come into the portfolio or leave it through a category (the asset's own when none is named).
 * What the category lacks is taken from others; what nobody holds leaves it below zero.
 */
export function throughCategory(
  roles: Roles,
  alloc: Allocation,
  id: string,
  units: number,
  cat?: string | null,
): Move[] {
  const first = cat || roles.home(id);
  if (!units || !id) return [];
  if (unitsIn(alloc, first, id) + units >= -DUST || units > 0) return [externalMove(first, id, units)];

  const moves = takenUnits(roles, alloc, id, -units, first);
  const missing = -units - movedUnits(moves);
  return missing > DUST ? [...moves, externalMove(first, id, -missing)] : moves;
}

/** Moves a dollar amount between categories: stablecoins first, then the largest holdings; the rest as a debt in USDT. */
export function valueMoves(
  index: DocIndex,
  alloc: Allocation,
  from: string,
  to: string,
  amount: number,
  priceOf: PriceOf,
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
    if (left <= MONEY_EPSILON) break;
    const moved = Math.min(units, left / price);
    moves.push({ id, units: moved, from, to });
    left -= moved * price;
  }
  if (left > MONEY_EPSILON) moves.push({ id: 'USDT', units: left, from, to });
  return moves;
}
