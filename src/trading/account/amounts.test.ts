import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import type { PaperAccount } from './account';
import {
  type IntendedTrade,
  convertQuantityToUnit,
  convertAmountToQuantity,
  convertFreeFundsPercentToAmount,
  getDefaultAmount,
} from './amounts';
import { createFundedAccount, INSTRUMENT_KEY, placeMarketOrder } from './fixture';
import { FEE_OPTIONS, LEVERAGES } from './record';
import type { Side } from './types';

function deal(account: PaperAccount, price: number, side: Side = 'buy'): IntendedTrade {
  return { account, key: INSTRUMENT_KEY, price, priceOf: () => price, side };
}

test('a quantity is converted to dollars of margin and to a percentage of the deposit, and back', () => {
  const at = deal(createFundedAccount(1000, { lev: 10, fee: 0.1 }), 60_000);
  expect([convertQuantityToUnit(0.05, 'usd', at), convertQuantityToUnit(0.05, 'pct', at)]).toEqual([300, 30]);
  expect(convertAmountToQuantity(convertQuantityToUnit(0.00001, 'pct', at), 'pct', at)).toBe(0.00001);
  expect([convertAmountToQuantity(300, 'usd', at), convertAmountToQuantity(30, 'pct', at)]).toEqual([0.05, 0.05]);
  expect([convertFreeFundsPercentToAmount(50, 'usd', at), convertFreeFundsPercentToAmount(50, 'qty', at)]).toEqual([
    495.05, 0.0825083,
  ]);
  expect([getDefaultAmount('qty', at), getDefaultAmount('usd', at)]).toEqual([0.0167, 100]);
});

test('an order for 100% can always be paid for, and leaves almost no free funds', () => {
  const cases = fc.record({
    start: fc.integer({ min: 10_000, max: 1e8 }).map((cents) => cents / 100),
    price: fc.constantFrom(0.00001234, 0.37, 100, 3333.33, 60_000),
    lev: fc.constantFrom(...LEVERAGES),
    fee: fc.constantFrom(...FEE_OPTIONS),
  });
  const ways = [
    (at: IntendedTrade) => convertAmountToQuantity(100, 'pct', at),
    (at: IntendedTrade) => convertFreeFundsPercentToAmount(100, 'qty', at),
    (at: IntendedTrade) => convertAmountToQuantity(convertFreeFundsPercentToAmount(100, 'usd', at), 'usd', at),
  ];
  fc.assert(
    fc.property(cases, fc.constantFrom(...ways), ({ start, price, ...more }, all) => {
      const account = createFundedAccount(start, more);
      expect(placeMarketOrder(account, 'buy', all(deal(account, price)), price).error).toBeUndefined();
      expect(account.free()).toBeLessThan(start * 2e-4);
    }),
    { numRuns: 2000, seed: 1 },
  );
});

test('a stop order for 100% is filled although the price is slightly beyond it', () => {
  const account = createFundedAccount(1000, { lev: 10, fee: 0.1 });
  const qty = convertAmountToQuantity(100, 'pct', deal(account, 61_000));
  placeMarketOrder(account, 'buy', qty, 60_000, { type: 'stop', price: 61_000 });
  expect(account.tick(INSTRUMENT_KEY, 61_001)).toMatchObject([{ qty, price: 61_001 }]);
});

test('selling 100% closes a position that was bought with 100%', () => {
  const account = createFundedAccount(1000, { fee: 0.1 });
  for (const side of ['buy', 'sell'] as const)
    placeMarketOrder(account, side, convertAmountToQuantity(100, 'pct', deal(account, 333, side)), 333);
  expect([account.d.fills.length, account.position(INSTRUMENT_KEY)]).toEqual([2, null]);
});
