/**
 * Calculates the totals of trades. The ledger, cost basis, forms, journal and trade cards use the same functions, so
 * that all show the same amounts.
 */
import type { Operation, OperationType } from '../types';

/** A purchase or a sale. Fields may be missing while the user fills in the form. */
export interface Trade extends Pick<Operation, 'feeIn'> {
  type: OperationType;
  qty?: number | null;
  price?: number | null;
  fee?: number | null;
}

export function toNonNegativeNumber(value: unknown): number {
  return Math.max(0, Number(value) || 0);
}

/** Returns a fee either in units of the asset (`a`) or in dollars (`q`); the other value is 0. A rebate is negative. */
export function splitFee({ fee, feeIn }: Pick<Trade, 'fee' | 'feeIn'>): { a: number; q: number } {
  const paid = Number(fee) || 0;
  return feeIn === 'asset' ? { a: paid, q: 0 } : { a: 0, q: paid };
}

/** The fee in dollars. If it was paid in units of the asset, it is converted at the price of the trade. */
export function getFeeInDollars(op: Pick<Trade, 'fee' | 'feeIn' | 'price'>): number {
  const fee = splitFee(op);
  return fee.q + fee.a * (Number(op.price) || 0);
}

/** The dollars that a purchase costs with its fee, or that a sale brings after its fee. */
export function calculateTradeTotal(trade: Trade): number {
  const value = (Number(trade.qty) || 0) * (Number(trade.price) || 0);
  const fee = splitFee(trade).q;
  return trade.type === 'sell' ? value - fee : value + fee;
}

/**
 * Returns how many units a purchase adds to the holdings, or how many a sale removes. A fee paid in units reduces what
 * a purchase adds, and increases what a sale removes.
 */
export function calculateTradeUnitsAfterFee(trade: Trade): number {
  const units = Number(trade.qty) || 0;
  const fee = splitFee(trade).a;
  return trade.type === 'sell' ? units + fee : units - fee;
}

/** The dollar price of a unit: the stated one, or one dollar for a stablecoin, or else a known price. */
export function chooseUnitPriceInDollars(statedPrice: unknown, isStable: boolean, getKnownPrice: () => number): number {
  return toNonNegativeNumber(statedPrice) || (isStable ? 1 : getKnownPrice());
}
