/** What trades and units come to in money. The ledger, the costs, the forms, the journal and the cards all ask here. */
import type { Operation, OperationType } from '../types';

/** A purchase or a sale; a form asks before everything is typed. */
export interface Trade extends Pick<Operation, 'feeIn'> {
  type: OperationType;
  qty?: number | null;
  price?: number | null;
  fee?: number | null;
}

export function toNonNegativeNumber(value: unknown): number {
  return Math.max(0, Number(value) || 0);
}

/** The fee in units of the asset and in dollars; a rebate is below zero. */
export function feeSplit({ fee, feeIn }: Pick<Trade, 'fee' | 'feeIn'>): { a: number; q: number } {
  const paid = Number(fee) || 0;
  return feeIn === 'asset' ? { a: paid, q: 0 } : { a: 0, q: paid };
}

/** The whole fee in dollars. */
export function feeUsd(op: Pick<Trade, 'fee' | 'feeIn' | 'price'>): number {
  const fee = feeSplit(op);
  return fee.q + fee.a * (Number(op.price) || 0);
}

/** The dollars that a purchase costs, or that a sale brings. */
export function calculateTradeTotal(trade: Trade): number {
  const worth = (Number(trade.qty) || 0) * (Number(trade.price) || 0);
  const fee = feeSplit(trade).q;
  return trade.type === 'sell' ? worth - fee : worth + fee;
}

/** The units that a purchase brings, or that a sale takes. */
export function calculateTradeUnits(trade: Trade): number {
  const units = Number(trade.qty) || 0;
  const fee = feeSplit(trade).a;
  return trade.type === 'sell' ? units + fee : units - fee;
}

/** The dollars of a unit that comes in, leaves or pays: as told, else one for what is worth a dollar, else what is known. */
export function chooseUnitPrice(told: unknown, isStable: boolean, known: () => number): number {
  return toNonNegativeNumber(told) || (isStable ? 1 : known());
}
