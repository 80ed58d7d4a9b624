/** A coin of the account takes its whole history along to another category. */
import { category, fundName, reassignCategoryHistory } from '../../diary/document/categories';
import { opsSorted } from '../../diary/ledger/ledger';
import { isIncomingType, isOutgoingType } from '../../diary/ledger/operations';
import type { Diary, Operation } from '../../diary/types';
import { isApi } from '../link/link';
import { getCoinCategory } from './account';

/** The category of each asset. */
type Places = ReadonlyMap<string | undefined, string>;
type Put = (op: Operation, field: 'cat' | 'toCat' | 'fromCat', coin: string | undefined) => void;

/** The oldest first. */
function movesByHand(doc: Diary): Operation[] {
  return opsSorted({ ...doc, ops: doc.ops.filter(({ type, api }) => type === 'realloc' && !api) });
}

/**
 * Earlier versions moved the coins of a deleted category to its heir by hand, where no other choice could reach them: that was the last
 * move out of it.
 */
function endDeletions(doc: Diary): void {
  for (const { fromCat, toCat } of movesByHand(doc).toReversed()) {
    if (fromCat && toCat && !category(doc, fromCat)) reassignCategoryHistory(doc, fromCat, toCat);
  }
  // Between two categories that have become one nothing was moved.
  const idle = new Set(movesByHand(doc).filter(({ fromCat, toCat }) => fromCat && fromCat === toCat));
  if (idle.size > 0) doc.ops = doc.ops.filter((op) => !idle.has(op));
}

/**
 * A part moved by hand stays where it is. It came from the coin's own category, whichever that is now,
 * unless an earlier move by hand had brought it to where it was taken from.
 */
function followHandMoves(doc: Diary, places: Places, put: Put): void {
  const moves = movesByHand(doc);
  for (const [i, move] of moves.entries()) {
    const { asset, fromCat } = move;
    const brought = moves
      .slice(0, i)
      .some((earlier) => earlier.toCat === fromCat && (earlier.asset ?? asset) === asset);
    // Where the coin has followed its part, nothing is left to move, and the journal keeps saying what was done.
    if (!brought && places.get(asset) !== move.toCat) put(move, 'fromCat', asset);
  }
}

/** Answers how many operations changed. The caller rebuilds. */
export function recategorize(doc: Diary | null | undefined): number {
  if (!doc || !isApi(doc)) return 0;
  const fund = fundName(doc);
  const places: Places = new Map(doc.assets.map((asset) => [asset.id, getCoinCategory(asset, fund)]));
  let changed = 0;
  const put: Put = (op, field, coin) => {
    const wanted = places.get(coin);
    if (!wanted || op[field] === wanted) return;
    op[field] = wanted;
    changed++;
  };
  for (const op of doc.ops) {
    if (!op.api) continue;
    if (op.type === 'transfer') put(op, 'toCat', op.toAsset);
    else if (isIncomingType(op.type) || isOutgoingType(op.type)) put(op, 'cat', op.asset);
  }
  endDeletions(doc);
  followHandMoves(doc, places, put);
  return changed;
}
