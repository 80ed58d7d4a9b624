/**
 * Functions for the units that each category holds of each asset. They calculate the value of categories, choose the
 * categories from which units are taken, and apply moves of units.
 */
import { createAmounts } from '../document/computed-diary';
import type { DiaryIndex } from '../document/diary-index';
import type { CategoryRoles } from '../document/category-roles';
import type { Allocation, Amounts, LedgerState, HoldingMove } from '../types';

/** Fewer units than this count as none. */
export const UNIT_EPSILON = 1e-12;
/** A dollar amount smaller than this counts as zero, because it is only a rounding error. */
export const MONEY_EPSILON = 1e-9;

/**
 * Adds units to a holding or to what is still to be paid, or takes them off if `change` is negative. A remainder that
 * is tiny beside the change counts as none, because it is a rounding error: numbers in the millions are stored with
 * fewer decimals than small ones.
 */
export function changeUnits(held: number, change: number): number {
  const now = held + change;
  return Math.abs(now) < UNIT_EPSILON * Math.max(1, Math.abs(change)) ? 0 : now;
}

/** Returns 0 for an amount that is only a rounding error. */
export function snapToZero(amount: number): number {
  return Math.abs(amount) < MONEY_EPSILON ? 0 : amount;
}

export type PriceLookup = (id: string) => number;

export function getUnitsInCategory(alloc: Allocation, category: string, assetId: string): number {
  return alloc[category]?.a[assetId] ?? 0;
}

/** A move of units from outside the portfolio into a category, or out of the portfolio if `unitChange` is negative. */
export function createMoveIntoOrOutOfPortfolio(category: string, assetId: string, unitChange: number): HoldingMove {
  return unitChange < 0
    ? { id: assetId, units: -unitChange, from: category, to: null }
    : { id: assetId, units: unitChange, from: null, to: category };
}

function addUnits(alloc: Allocation, cat: string, id: string, units: number): void {
  const entry = (alloc[cat] ??= { a: createAmounts() });
  const now = changeUnits(entry.a[id] ?? 0, units);
  if (now === 0) delete entry.a[id];
  else entry.a[id] = now;
}

export function applyMoveToCategoryHoldings(alloc: Allocation, { id, units, from, to }: HoldingMove): void {
  if (from !== null) addUnits(alloc, from, id, -units);
  if (to !== null) addUnits(alloc, to, id, units);
}

export function applyMoveToPortfolioHoldings(totalUnitsById: Amounts, { id, units, from, to }: HoldingMove): void {
  if (from !== null && to !== null) return;
  totalUnitsById[id] = changeUnits(totalUnitsById[id] ?? 0, to === null ? -units : units);
}

/** Applies a move both to the categories and to the portfolio's total units, so that the two always match. */
export function applyMoveToLedgerState(state: LedgerState, move: HoldingMove): void {
  applyMoveToCategoryHoldings(state.alloc, move);
  applyMoveToPortfolioHoldings(state.q, move);
}

/** The total units of several moves of the same asset. */
export function sumMovedUnits(moves: readonly HoldingMove[]): number {
  return moves.reduce((sum, { units }) => sum + units, 0);
}

function changesHoldings({ from, to }: HoldingMove): boolean {
  return from === null || to === null;
}

/** By how many units the moves changed what the portfolio holds of an asset. Moves between categories don't count. */
export function getNetUnitChange(moves: readonly HoldingMove[], assetId: string): number {
  let change = 0;
  for (const move of moves) {
    if (move.id === assetId && changesHoldings(move))
      change = changeUnits(change, move.to === null ? -move.units : move.units);
  }
  return change;
}

/**
 * Calls `visit` once for each asset that was moved into or out of the portfolio, in the order in which the assets first
 * moved.
 */
export function forEachNetUnitChange(moves: readonly HoldingMove[], visit: (id: string, change: number) => void): void {
  for (let at = 0; at < moves.length; at++) {
    const move = moves[at];
    if (!move || !changesHoldings(move)) continue;
    let first = 0;
    while (moves[first]?.id !== move.id || !changesHoldings(moves[first] ?? move)) first++;
    if (first === at) visit(move.id, getNetUnitChange(moves, move.id));
  }
}

/** The value of a category in dollars. Assets without a price count as 0. */
export function getCategoryValue(entry: { a: Amounts } | null | undefined, priceOf: PriceLookup): number {
  let value = 0;
  if (entry) for (const id in entry.a) value += (entry.a[id] ?? 0) * (priceOf(id) || 0);
  return value;
}

export function getCategoryValues(alloc: Allocation, priceOf: PriceLookup): Amounts {
  const values = createAmounts();
  for (const cat in alloc) values[cat] = getCategoryValue(alloc[cat], priceOf);
  return values;
}

/**
 * Takes units out of the categories in the given order, by adding moves to `moves`. No category becomes negative.
 * Returns how many units are still missing.
 */
function takeFrom(cats: readonly string[], alloc: Allocation, id: string, units: number, moves: HoldingMove[]): number {
  let missing = units;
  for (const cat of cats) {
    if (missing <= UNIT_EPSILON) break;
    const held = moves.some(({ from }) => from === cat) ? 0 : getUnitsInCategory(alloc, cat, id);
    if (held <= 0) continue;
    const given = Math.min(missing, held);
    moves.push(createMoveIntoOrOutOfPortfolio(cat, id, -given));
    missing = changeUnits(missing, -given);
  }
  return missing;
}

/**
 * Creates the moves that take units of an asset out of the portfolio. The units come first from `firstCategory`, then
 * from the asset's own category, the cash fund, and finally all other categories. Among these others, categories whose
 * value is set manually come last. No category becomes negative, so the moves may contain fewer units than requested.
 */
export function createMovesOutOfPortfolio(
  roles: CategoryRoles,
  alloc: Allocation,
  assetId: string,
  units: number,
  firstCategory: string,
): HoldingMove[] {
  const moves: HoldingMove[] = [];
  const missing = takeFrom([firstCategory, roles.getAssetCategory(assetId), roles.fund], alloc, assetId, units, moves);
  if (missing > UNIT_EPSILON) {
    const byHand = (cat: string): number => Number(roles.isManual(cat));
    takeFrom(
      Object.keys(alloc).toSorted((a, b) => byHand(a) - byHand(b)),
      alloc,
      assetId,
      missing,
      moves,
    );
  }
  return moves;
}

/**
 * Creates the moves that bring units into the portfolio, or take them out if `unitChange` is negative. The units go
 * into or come from `category`, by default the asset's own. If this category has too few units to take out, the rest is
 * taken from other categories. If all categories together have too few, the units of `category` become negative.
 */
export function createMovesForUnitChange(
  roles: CategoryRoles,
  alloc: Allocation,
  assetId: string,
  unitChange: number,
  category?: string | null,
): HoldingMove[] {
  const first = category || roles.getAssetCategory(assetId);
  if (!unitChange || !assetId) return [];
  if (unitChange > 0 || changeUnits(getUnitsInCategory(alloc, first, assetId), unitChange) >= 0)
    return [createMoveIntoOrOutOfPortfolio(first, assetId, unitChange)];

  const moves = createMovesOutOfPortfolio(roles, alloc, assetId, -unitChange, first);
  const missing = changeUnits(-unitChange, -sumMovedUnits(moves));
  return missing > UNIT_EPSILON ? [...moves, createMoveIntoOrOutOfPortfolio(first, assetId, -missing)] : moves;
}

/**
 * Creates the moves that bring a dollar amount from one category to another: first USDT, then other stablecoins, then
 * the largest holdings. If `fromCategory` holds too little, the rest is moved in USDT, and the USDT of `fromCategory`
 * becomes negative.
 */
export function createMovesBetweenCategories(
  index: DiaryIndex,
  alloc: Allocation,
  fromCategory: string,
  toCategory: string,
  dollars: number,
  priceOf: PriceLookup,
): HoldingMove[] {
  if (!(dollars > 0)) return [];
  const rank = (id: string): number => (id === 'USDT' ? 0 : index.isStable(id) ? 1 : 2);
  const held = Object.entries(alloc[fromCategory]?.a ?? {})
    .map(([id, units]) => ({ id, units, price: priceOf(id) }))
    .filter(({ units, price }) => units > 0 && price > 0)
    .toSorted((a, b) => rank(a.id) - rank(b.id) || b.units * b.price - a.units * a.price);

  const moves: HoldingMove[] = [];
  let left = dollars;
  for (const { id, units, price } of held) {
    if (left <= MONEY_EPSILON) break;
    const moved = Math.min(units, left / price);
    moves.push({ id, units: moved, from: fromCategory, to: toCategory });
    left -= moved * price;
  }
  if (left > MONEY_EPSILON) moves.push({ id: 'USDT', units: left, from: fromCategory, to: toCategory });
  return moves;
}
