/** Applies share splits to an account: quantities and prices change, but the value stays the same. */
import { sum } from '../../foundation/lists';
import { getSplitEffectiveTime } from '../../market/archive/splits';
import type { ShareSplit } from '../../market/types';
import { roundTo8Decimals, roundToSignificantDigits, getBuyOrSellSign } from './record';
import type { Order, PaperRecord, InstrumentSplit } from './types';

export function createInstrumentSplit(instrumentKey: string, split: ShareSplit): InstrumentSplit {
  return { key: instrumentKey, at: getSplitEffectiveTime(split), ratio: split[1] };
}

function isSplitApplied(record: PaperRecord, { key, at }: InstrumentSplit): boolean {
  return Boolean(record.splits?.some((known) => known.key === key && known.at === at));
}

/**
 * Returns how many units of the present position were already held before the split. Units that were added later aren't
 * multiplied by the split's ratio.
 */
function getUnitsHeldBeforeSplit({ pos, fills }: PaperRecord, { key, at }: InstrumentSplit): number {
  const { qty = 0, at: lastChange = 0 } = pos[key] ?? {};
  const units = Math.abs(qty);
  if (lastChange < at) return units;
  const laterFills = fills.filter(
    (pastFill) => pastFill.key === key && pastFill.at >= at && getBuyOrSellSign(pastFill.side) === Math.sign(qty),
  );
  return Math.max(0, roundTo8Decimals(units - sum(laterFills, (pastFill) => pastFill.qty)));
}

/**
 * Whether a split still has to be applied: the record hasn't had this split yet, and contains a position, order or fill
 * from before it.
 */
export function shouldApplySplit(record: PaperRecord, split: InstrumentSplit): boolean {
  if (isSplitApplied(record, split)) return false;
  const isOlder = ({ key, at }: { key: string; at: number }): boolean => key === split.key && at < split.at;
  return getUnitsHeldBeforeSplit(record, split) > 0 || record.orders.some(isOlder) || record.fills.some(isOlder);
}

function applySplitToOrder(order: Order, { at, ratio }: InstrumentSplit): void {
  const toNewPrice = (price: number): number => roundToSignificantDigits(price / ratio, 12);
  order.qty = roundTo8Decimals(order.qty * ratio);
  if (order.price && (order.movedAt ?? 0) < at) order.price = toNewPrice(order.price);
  if (order.tp) order.tp = toNewPrice(order.tp);
  if (order.sl) order.sl = toNewPrice(order.sl);
  if (order.fillPrice && (order.filledAt ?? 0) < at) order.fillPrice = toNewPrice(order.fillPrice);
  // The drawn line that the order follows may still be at the price before the split.
  delete order.draw;
}

/** Applies a split once. Further calls with the same split change nothing. */
export function applySplitToAccount(record: PaperRecord, split: InstrumentSplit): void {
  if (isSplitApplied(record, split)) return;
  const { key, at, ratio } = split;
  const position = record.pos[key];
  const unitsBefore = getUnitsHeldBeforeSplit(record, split);
  if (position && unitsBefore > 0) {
    const units = Math.abs(position.qty);
    const newUnits = roundTo8Decimals(units + unitsBefore * (ratio - 1));
    position.avg = (position.avg * units) / newUnits;
    position.qty = Math.sign(position.qty) * newUnits;
  }
  for (const order of record.orders) if (order.key === key && order.at < at) applySplitToOrder(order, split);
  for (const pastFill of record.fills) {
    if (pastFill.key !== key || pastFill.at >= at) continue;
    pastFill.qty = roundTo8Decimals(pastFill.qty * ratio);
    pastFill.price = roundToSignificantDigits(pastFill.price / ratio, 12);
  }
  record.splits = [...(record.splits ?? []), { ...split }];
}

/**
 * Applies every split that one of the records knows to all of them, so that their quantities and prices are comparable.
 */
export function applySplitsAcrossRecords(records: readonly PaperRecord[]): void {
  const known = records.flatMap(({ splits = [] }) => splits).toSorted((a, b) => a.at - b.at);
  for (const record of records) for (const split of known) applySplitToAccount(record, split);
}
