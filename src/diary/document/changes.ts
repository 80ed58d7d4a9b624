import { amounts, type Book } from './book';
import type { Day, Diary, NewOp, Op, PriceTable } from '../types';
import { uid } from '../../foundation/helpers';

/** A conversion made today keeps the prices of its moment: later closes of the day don't change what was given and received. */
function keepPrices({ index, doc }: Book, op: Op | NewOp, prices: PriceTable, today: Day): void {
  if (op.type !== 'transfer' || op.d !== today) return;
  const kept = amounts(op.prices);
  for (const id of [op.asset, op.toAsset]) {
    if (!id || kept[id]) continue;
    const price = index.isCash(id) ? 1 : prices[id]?.p || (doc.live?.d === today && doc.live.prices[id]);
    if (price) kept[id] = price;
  }
  if (Object.keys(kept).length > 0) op.prices = kept;
}

/** Stores the operation itself, with an id and a moment. The rebuild is the caller's, as for the others here. */
export function putOp(book: Book, op: NewOp, prices: PriceTable, today: Day): Op {
  const stored: Op = Object.assign(op, { id: op.id || uid(), t: op.t || Date.now() });
  keepPrices(book, stored, prices, today);
  book.doc.ops.push(stored);
  return stored;
}

export function replaceOp(book: Book, op: Op, prices: PriceTable, today: Day): void {
  keepPrices(book, op, prices, today);
  book.doc.ops.forEach((stored, place, ops) => {
    if (stored.id === op.id) ops[place] = op;
  });
}

export function dropOp(doc: Diary, id: string): void {
  doc.ops = doc.ops.filter((op) => op.id !== id);
}
