/** Applies share splits to an account: quantities and prices change, but the value stays the same. */
import { sum } from '../../foundation/lists';
import { getSplitTime } from '../../market/archive/splits';
import type { ShareSplit } from '../../market/types';
import { roundTo8Decimals, roundToSignificantDigits, getSideSign } from './record';
import type { Order, PaperRecord, SplitNote } from './types';

export function createSplitNote(key: string, split: ShareSplit): SplitNote {
  return { key, at: getSplitTime(split), ratio: split[1] };
}

function isNoted(d: PaperRecord, { key, at }: SplitNote): boolean {
  return Boolean(d.splits?.some((known) => known.key === key && known.at === at));
}

/** Returns the units that were already held at the time of the split. Units bought later aren't multiplied. */
function heldBefore({ pos, fills }: PaperRecord, { key, at }: SplitNote): number {
  const { qty = 0, at: last = 0 } = pos[key] ?? {};
  const units = Math.abs(qty);
  if (last < at) return units;
  const since = fills.filter((made) => made.key === key && made.at >= at && getSideSign(made.side) === Math.sign(qty));
  return Math.max(0, roundTo8Decimals(units - sum(since, (made) => made.qty)));
}

/** Whether the record has a position, order or fill from before a split that wasn't applied yet. */
export function isSplitUnapplied(d: PaperRecord, split: SplitNote): boolean {
  if (isNoted(d, split)) return false;
  const isOlder = ({ key, at }: { key: string; at: number }): boolean => key === split.key && at < split.at;
  return heldBefore(d, split) > 0 || d.orders.some(isOlder) || d.fills.some(isOlder);
}

function splitOrder(order: Order, { at, ratio }: SplitNote): void {
  const inNew = (price: number): number => roundToSignificantDigits(price / ratio, 12);
  order.qty = roundTo8Decimals(order.qty * ratio);
  if (order.price && (order.movedAt ?? 0) < at) order.price = inNew(order.price);
  if (order.tp) order.tp = inNew(order.tp);
  if (order.sl) order.sl = inNew(order.sl);
  if (order.fillPrice && (order.filledAt ?? 0) < at) order.fillPrice = inNew(order.fillPrice);
  // The drawn line that the order follows may still be at the price before the split.
  delete order.draw;
}

/** Applies a split once. Further calls with the same split change nothing. */
export function applySplit(d: PaperRecord, split: SplitNote): void {
  if (isNoted(d, split)) return;
  const { key, at, ratio } = split;
  const position = d.pos[key];
  const before = heldBefore(d, split);
  if (position && before > 0) {
    const units = Math.abs(position.qty);
    const now = roundTo8Decimals(units + before * (ratio - 1));
    position.avg = (position.avg * units) / now;
    position.qty = Math.sign(position.qty) * now;
  }
  for (const order of d.orders) if (order.key === key && order.at < at) splitOrder(order, split);
  for (const made of d.fills) {
    if (made.key !== key || made.at >= at) continue;
    made.qty = roundTo8Decimals(made.qty * ratio);
    made.price = roundToSignificantDigits(made.price / ratio, 12);
  }
  d.splits = [...(d.splits ?? []), { ...split }];
}

/**
 * Applies every split that one of the records knows to all of them, so that their quantities and prices are comparable.
 */
export function applyKnownSplits(records: readonly PaperRecord[]): void {
  const known = records.flatMap(({ splits = [] }) => splits).toSorted((a, b) => a.at - b.at);
  for (const d of records) for (const split of known) applySplit(d, split);
}
