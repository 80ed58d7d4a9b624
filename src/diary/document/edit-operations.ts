import { createAmounts, type ComputedDiary } from './computed-diary';
import type { Day, Diary, NewOperation, Operation, PriceTable } from '../types';
import { uid } from '../../foundation/helpers';

/**
 * Stores the current prices in a conversion that is made today, so that later closes of the day don't change what was
 * given and received.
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
 * Stores an operation. If it has no id or no time, it gets a new id and the current time. The caller must rebuild the
 * diary after this function and after the others in this file.
 */
export function insertOperationIntoDocument(
  computed: ComputedDiary,
  op: NewOperation,
  prices: PriceTable,
  today: Day,
): Operation {
  const stored: Operation = Object.assign(op, { id: op.id || uid(), t: op.t || Date.now() });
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
