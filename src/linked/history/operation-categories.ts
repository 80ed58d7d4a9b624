/** Moves the whole history of a coin when the user puts the coin into another category. */
import { findCategory, getCashFundName, reassignCategoryHistory } from '../../diary/document/categories';
import { listSortedOperations } from '../../diary/ledger/ledger';
import { isIncomingOperationType, isOutgoingOperationType } from '../../diary/ledger/operations';
import type { Diary, Operation } from '../../diary/types';
import { isConnectedPortfolio } from '../connection/account-connection';
import { getCoinCategory } from './linked-account';

type CategoryByAsset = ReadonlyMap<string | undefined, string>;
type SetCategory = (op: Operation, field: 'cat' | 'toCat' | 'fromCat', coin: string | undefined) => void;

/** Returns the moves between categories that the user made by hand, oldest first. */
function listManualReallocations(doc: Diary): Operation[] {
  return listSortedOperations({ ...doc, ops: doc.ops.filter(({ type, api }) => type === 'realloc' && !api) });
}

/**
 * Completes deletions of categories by older versions of the app, which only moved the coins to another category. The
 * deleted category's whole history is moved there too. The old moves then have no effect and are removed.
 */
function completeOldDeletions(doc: Diary): void {
  for (const { fromCat, toCat } of listManualReallocations(doc).toReversed()) {
    if (fromCat && toCat && !findCategory(doc, fromCat)) reassignCategoryHistory(doc, fromCat, toCat);
  }
  // Reallocations within the same category have no effect.
  const idle = new Set(listManualReallocations(doc).filter(({ fromCat, toCat }) => fromCat && fromCat === toCat));
  if (idle.size > 0) doc.ops = doc.ops.filter((op) => !idle.has(op));
}

/**
 * Adjusts the user's own moves of units between categories after a coin's category has changed: the units are now taken
 * from the coin's new category. A move stays unchanged if an earlier move had brought the units to the category from
 * which it takes them, or if it leads to the coin's new category.
 */
function updateManualReallocations(doc: Diary, categoryByAsset: CategoryByAsset, setCategory: SetCategory): void {
  const moves = listManualReallocations(doc);
  for (const [i, move] of moves.entries()) {
    const { asset, fromCat } = move;
    const brought = moves
      .slice(0, i)
      .some((earlier) => earlier.toCat === fromCat && (earlier.asset ?? asset) === asset);
    // If the coin is now in the category to which the user moved some units, the operation has no effect and stays as
    // the user made it.
    if (!brought && categoryByAsset.get(asset) !== move.toCat) setCategory(move, 'fromCat', asset);
  }
}

/**
 * Moves the operations of a linked portfolio to the current categories of their coins. Returns the number of changed
 * operations. The caller must recalculate the diary.
 */
export function applyCoinCategoriesToOperations(doc: Diary | null | undefined): number {
  if (!doc || !isConnectedPortfolio(doc)) return 0;
  const fund = getCashFundName(doc);
  const categoryByAsset: CategoryByAsset = new Map(doc.assets.map((asset) => [asset.id, getCoinCategory(asset, fund)]));
  let changed = 0;
  const setCategory: SetCategory = (op, field, coin) => {
    const wanted = categoryByAsset.get(coin);
    if (!wanted || op[field] === wanted) return;
    op[field] = wanted;
    changed++;
  };
  for (const op of doc.ops) {
    if (!op.api) continue;
    if (op.type === 'transfer') setCategory(op, 'toCat', op.toAsset);
    else if (isIncomingOperationType(op.type) || isOutgoingOperationType(op.type)) setCategory(op, 'cat', op.asset);
  }
  completeOldDeletions(doc);
  updateManualReallocations(doc, categoryByAsset, setCategory);
  return changed;
}
