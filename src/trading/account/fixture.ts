/** Helpers for tests: a funded account and trades of one instrument. */
import { PaperAccount } from './account';
import { createPaperRecord } from './record';
import type { OrderRequest, PaperRecord, OrderResult, Side } from './types';

export const INSTRUMENT_KEY = 'aggregate:BTCUSDT';

/** Creates a demo account with `start` dollars. Its trades cost no fee, unless `overrides` sets one. */
export function createFundedAccount(start: number, overrides: Partial<PaperRecord> = {}): PaperAccount {
  return new PaperAccount({ ...createPaperRecord(start), fee: 0, ...overrides });
}

export function placeMarketOrder(
  account: PaperAccount,
  side: Side,
  qty: number,
  marketPrice: number,
  overrides: Partial<OrderRequest> = {},
): OrderResult {
  return account.place({ key: INSTRUMENT_KEY, side, qty, mkt: marketPrice, ...overrides });
}
