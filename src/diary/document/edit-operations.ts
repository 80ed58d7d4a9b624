import { createAmounts, type ComputedDiary } from './computed-diary';
import type { Day, Diary, NewOperation, Operation, PriceTable } from '../types';
import { createUniqueId } from '../../foundation/helpers';

/**
 * Stores the current prices in an operation of today that exchanges one asset for another. The exchanged units then
 * keep this value, whatever the day's closing prices are.
 */
function storeCurrentPrices(
  { index, doc }: ComputedDiary,
  op: Operation | NewOperation,
  prices: PriceTable,
  today: Day,
): void {
  if (op.type !== 'transfer' || op.d !== today) return;
  const storedPrices = createAmounts(op.prices);
  for (const id of [op.asset, op.toAsset]) {
    if (!id || storedPrices[id]) continue;
    const price = index.isCash(id) ? 1 : prices[id]?.p || (doc.live?.d === today && doc.live.prices[id]);
    if (price) storedPrices[id] = price;
  }
  if (Object.keys(storedPrices).length > 0) op.prices = storedPrices;
}

/**
 * Stores an operation. A missing id is created, and a missing time is set to the current time. The functions of this
 * file don't recompute the diary's figures, so the caller must do that afterwards.
 */
export function insertOperationIntoDocument(
  computed: ComputedDiary,
  op: NewOperation,
  prices: PriceTable,
  today: Day,
): Operation {
  const stored: Operation = Object.assign(op, { id: op.id || createUniqueId(), t: op.t || Date.now() });
  storeCurrentPrices(computed, stored, prices, today);
  computed.doc.ops.push(stored);
  return stored;
}

export function replaceOperationInDocument(
  computed: ComputedDiary,
  op: Operation,
  prices: PriceTable,
  today: Day,
): void {
  storeCurrentPrices(computed, op, prices, today);
  computed.doc.ops.forEach((stored, place, ops) => {
    if (stored.id === op.id) ops[place] = op;
  });
}

export function deleteOperationFromDocument(doc: Diary, id: string): void {
  doc.ops = doc.ops.filter((op) => op.id !== id);
}
