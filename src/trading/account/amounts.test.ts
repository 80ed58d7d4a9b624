import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import type { Account } from './account';
import {
  type IntendedTrade,
  convertQuantityToUnit,
  convertAmountToQuantity,
  getShareOfFreeMoney,
  getDefaultAmount,
} from './amounts';
import { funded, KEY, trade } from './fixture';
import { FEES, LEVERAGES } from './record';
import type { Side } from './types';

function deal(account: Account, price: number, side: Side = 'buy'): IntendedTrade {
  return { account, key: KEY, price, priceOf: () => price, side };
}

test('one trade in pieces, dollars and shares', () => {
  const at = deal(funded(1000, { lev: 10, fee: 0.1 }), 60_000);
  expect([convertQuantityToUnit(0.05, 'usd', at), convertQuantityToUnit(0.05, 'pct', at)]).toEqual([300, 30]);
  expect([convertAmountToQuantity(300, 'usd', at), convertAmountToQuantity(30, 'pct', at)]).toEqual([0.05, 0.05]);
  expect([getShareOfFreeMoney(50, 'usd', at), getShareOfFreeMoney(50, 'qty', at)]).toEqual([495.05, 0.0825083]);
  expect([getDefaultAmount('qty', at), getDefaultAmount('usd', at)]).toEqual([0.0167, 100]);
});

test('100% can always be paid for, and leaves next to nothing', () => {
  const cases = fc.record({
    start: fc.integer({ min: 10_000, max: 1e8 }).map((cents) => cents / 100),
    price: fc.constantFrom(0.00001234, 0.37, 100, 3333.33, 60_000),
    lev: fc.constantFrom(...LEVERAGES),
    fee: fc.constantFrom(...FEES),
  });
  const ways = [
    (at: IntendedTrade) => convertAmountToQuantity(100, 'pct', at),
    (at: IntendedTrade) => getShareOfFreeMoney(100, 'qty', at),
    (at: IntendedTrade) => convertAmountToQuantity(getShareOfFreeMoney(100, 'usd', at), 'usd', at),
  ];
  fc.assert(
    fc.property(cases, fc.constantFrom(...ways), ({ start, price, ...more }, all) => {
      const account = funded(start, more);
      expect(trade(account, 'buy', all(deal(account, price)), price).error).toBeUndefined();
      expect(account.free()).toBeLessThan(start * 2e-4);
    }),
    { numRuns: 2000, seed: 1 },
  );
});

test('100% sells what 100% has bought', () => {
  const account = funded(1000, { fee: 0.1 });
  for (const side of ['buy', 'sell'] as const)
    trade(account, side, convertAmountToQuantity(100, 'pct', deal(account, 333, side)), 333);
  expect([account.d.fills.length, account.position(KEY)]).toEqual([2, null]);
});
