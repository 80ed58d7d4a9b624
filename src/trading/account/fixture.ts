/** A funded account with one instrument, for tests. */
import { Account } from './account';
import { createPaperRecord } from './record';
import type { OrderRequest, PaperRecord, OrderResult, Side } from './types';

export const KEY = 'aggregate:BTCUSDT';

/** Without a fee unless one is given. */
export function funded(start: number, more: Partial<PaperRecord> = {}): Account {
  return new Account({ ...createPaperRecord(start), fee: 0, ...more });
}

export function trade(
  account: Account,
  side: Side,
  qty: number,
  mkt: number,
  more: Partial<OrderRequest> = {},
): OrderResult {
  return account.place({ key: KEY, side, qty, mkt, ...more });
}
