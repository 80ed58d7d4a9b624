/** Helpers for tests: a funded account and trades of one instrument. */
import { Account } from './account';
import { createPaperRecord } from './record';
import type { OrderRequest, PaperRecord, OrderResult, Side } from './types';

export const KEY = 'aggregate:BTCUSDT';

/** Creates an account without a fee, unless `overrides` has one. */
export function funded(start: number, overrides: Partial<PaperRecord> = {}): Account {
  return new Account({ ...createPaperRecord(start), fee: 0, ...overrides });
}

export function trade(
  account: Account,
  side: Side,
  qty: number,
  marketPrice: number,
  overrides: Partial<OrderRequest> = {},
): OrderResult {
  return account.place({ key: KEY, side, qty, mkt: marketPrice, ...overrides });
}
