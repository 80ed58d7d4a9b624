/** A funded account with one instrument, for tests. */
import { Account } from './account';
import { blank } from './record';
import type { OrderRequest, PaperRecord, Result, Side } from './types';

export const KEY = 'aggregate:BTCUSDT';

/** Without a fee unless one is given. */
export function funded(start: number, more: Partial<PaperRecord> = {}): Account {
  return new Account({ ...blank(start), fee: 0, ...more });
}

export function trade(
  account: Account,
  side: Side,
  qty: number,
  mkt: number,
  more: Partial<OrderRequest> = {},
): Result {
  return account.place({ key: KEY, side, qty, mkt, ...more });
}
