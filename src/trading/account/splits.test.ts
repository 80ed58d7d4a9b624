import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { deepCopy } from '../../foundation/helpers';
import { DAY, HOUR } from '../../foundation/time/durations';
import { PaperAccount } from './account';
import { createFundedAccount, INSTRUMENT_KEY, placeMarketOrder } from './fixture';
import { mergePaperRecords } from './merge-records';
import type { PaperRecord } from './types';

const DAY_OF_SPLIT = Date.UTC(2026, 2, 4);
const SPLIT = [[DAY_OF_SPLIT, 10]] as const;

beforeEach(() => void vi.useFakeTimers({ now: DAY_OF_SPLIT - DAY }));
afterEach(() => void vi.useRealTimers());

/**
 * Creates an account with two shares bought at $1000, with a stop loss and a take profit, and an open order for a third
 * share. This happens one day before each share is split into ten; then the clock is set to the day of the split.
 */
function held(): PaperAccount {
  const account = createFundedAccount(10_000, { lev: 2 });
  placeMarketOrder(account, 'buy', 2, 1000, { sl: 900, tp: 1200 });
  placeMarketOrder(account, 'buy', 1, 1000, { type: 'limit', price: 950, sl: 800 });
  vi.setSystemTime(DAY_OF_SPLIT + 15 * HOUR);
  return account;
}

const told = ({ pos, orders, cash }: PaperRecord) => ({
  held: [pos[INSTRUMENT_KEY]?.qty, pos[INSTRUMENT_KEY]?.avg],
  orders: orders.flatMap(({ status, qty, price, sl }) => (status === 'open' ? [[qty, price, sl ?? 0]] : [])),
  cash,
});

test('a split converts a position and its orders to the new units, without a profit or loss', () => {
  const account = held();
  const [before, liquidation] = [account.summary(() => 1000), account.liqPrice(INSTRUMENT_KEY) ?? 0];
  expect([account.applySplits(INSTRUMENT_KEY, SPLIT), account.applySplits(INSTRUMENT_KEY, SPLIT)]).toEqual([
    true,
    false,
  ]);
  expect(told(account.d)).toEqual({
    held: [20, 100],
    orders: [
      [20, 120, 0],
      [20, 90, 0],
      [10, 95, 80],
    ],
    cash: 10_000,
  });
  expect(account.summary(() => 100)).toEqual(before);
  expect(account.liqPrice(INSTRUMENT_KEY)).toBeCloseTo(liquidation / 10, 9);
  expect(account.tick(INSTRUMENT_KEY, 99)).toEqual([]);
  expect(account.tick(INSTRUMENT_KEY, 90)).toMatchObject([
    { type: 'stop', qty: 20, pnl: -200 },
    { type: 'limit', qty: 10, pnl: 0 },
  ]);
});

test('units that were bought after the split, before it was known, stay as they are', () => {
  const account = held();
  placeMarketOrder(account, 'buy', 5, 100);
  account.applySplits(INSTRUMENT_KEY, SPLIT);
  expect(told(account.d).held).toEqual([25, 100]);
});

test.each([
  ['one of them', [true, false]],
  ['both', [true, true]],
])('of two devices, %s already applied a split: the merged account applies it only once', (_, heard) => {
  const base = held();
  const [one, other] = heard.map((knows, i) => {
    const account = new PaperAccount(deepCopy(base.d));
    if (knows) account.applySplits(INSTRUMENT_KEY, SPLIT);
    vi.advanceTimersByTime(1000);
    placeMarketOrder(account, 'buy', 1 + i, 2, { key: 'aggregate:XRPUSDT' });
    return account.d;
  });
  for (const record of [mergePaperRecords(base.d, one, other), mergePaperRecords(base.d, other, one)]) {
    const account = new PaperAccount(record ?? base.d);
    account.applySplits(INSTRUMENT_KEY, SPLIT);
    expect(told(account.d)).toMatchObject({
      held: [20, 100],
      orders: [
        [20, 120, 0],
        [20, 90, 0],
        [10, 95, 80],
      ],
    });
    expect(account.position('aggregate:XRPUSDT')?.qty).toBe(3);
  }
});
