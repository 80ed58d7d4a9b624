import * as fc from 'fast-check';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { deepCopy } from '../../foundation/helpers';
import { sum } from '../../foundation/lists';
import { DAY } from '../../foundation/time/durations';
import { PaperAccount } from './account';
import { createFundedAccount, INSTRUMENT_KEY, placeMarketOrder } from './fixture';
import { mergePaperRecords } from './merge-records';
import { repairPaperRecord } from './repair';
import { splitStep, anyAccountStep } from './steps-fixture';
import type { PaperRecord } from './types';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/** Runs the actions one millisecond apart, because merging repeats the events of two devices in order of time. */
function play(account: PaperAccount, acts: readonly ((account: PaperAccount) => unknown)[]): void {
  for (const act of acts) {
    vi.advanceTimersByTime(1);
    act(account);
  }
}

/** Returns the record of another device that copied the account and then ran the given actions. */
function after({ d: record }: PaperAccount, ...acts: ((account: PaperAccount) => unknown)[]): PaperRecord {
  const account = new PaperAccount(deepCopy(record));
  play(account, acts);
  return account.d;
}

const buys =
  (qty: number, more = {}) =>
  (account: PaperAccount) =>
    placeMarketOrder(account, 'buy', qty, 100, more);
const goesTo = (price: number) => (account: PaperAccount) => account.tick(INSTRUMENT_KEY, price);
const moves = (price: number) => (account: PaperAccount) =>
  account.modify(account.openOrders()[0]?.id ?? '', { price });
/** Returns the held quantities, rounded so that rounding errors don't matter. */
const positions = (record: PaperRecord | null): string[] =>
  Object.entries(record?.pos ?? {})
    .flatMap(([key, { qty }]) => (Math.abs(qty) > 1e-6 ? [`${key} ${qty.toFixed(4)}`] : []))
    .toSorted();
const held = (record: PaperRecord | null): number | undefined => record?.pos[INSTRUMENT_KEY]?.qty;

test('after any actions on two devices, the merged account has a correct balance and all manual trades', () => {
  const acts = fc.array(fc.oneof({ weight: 12, arbitrary: anyAccountStep }, splitStep), { maxLength: 15 });
  fc.assert(
    fc.property(acts, acts, acts, (before, here, there) => {
      const base = createFundedAccount(2000, { fee: 0.1, lev: 10 });
      play(base, before);
      const [one, other] = [after(base, ...here), after(base, ...there)];
      const record = mergePaperRecords(base.d, one, other);
      expect(record).not.toBeNull();
      const { start, cash, fills, orders } = record ?? one;
      expect(cash).toBeCloseTo(start + sum(fills, ({ pnl, fee }) => pnl - fee), 4);
      expect(repairPaperRecord(JSON.parse(JSON.stringify(record)))).toEqual(record);
      const closing = new Set([...other.orders, ...orders].flatMap((order) => (order.closing ? [order.id] : [])));
      const byHand = other.fills.filter(({ type, id }) => type === 'market' && !closing.has(id));
      const ids = new Set(fills.map(({ id }) => id));
      expect(byHand.filter(({ id }) => !ids.has(id))).toEqual([]);
      const mirrored = mergePaperRecords(base.d, other, one);
      expect([positions(mirrored), mirrored?.cash]).toEqual([positions(record), expect.closeTo(cash, 4)]);
      // If only one device used the account, its positions stay as they are.
      expect(positions(mergePaperRecords(base.d, one, base.d))).toEqual(positions(one));
    }),
    { numRuns: 500 },
  );
});

test.each<[string, ((account: PaperAccount) => unknown)[], ((account: PaperAccount) => unknown)[], object]>([
  ['trades of both', [buys(1)], [buys(2)], { qty: 4, cash: 1000 }],
  ['a top-up and a trade', [buys(1)], [(account) => account.deposit(500)], { qty: 2, cash: 1500 }],
  [
    'one position closed on both',
    [(account) => account.close(INSTRUMENT_KEY, 110)],
    [(account) => account.close(INSTRUMENT_KEY, 120)],
    { qty: 0 },
  ],
  [
    'an order that was cancelled on one and filled on the other',
    [(account) => account.cancel(account.openOrders()[0]?.id ?? '')],
    [(account) => account.tick(INSTRUMENT_KEY, 80), buys(1)],
    { qty: 2 },
  ],
  ['an order that was moved on both and filled on one', [moves(95), goesTo(95)], [moves(85)], { qty: 6 }],
  [
    'a position opened and taken on the other',
    [buys(1)],
    [buys(1, { tp: 110 }), (account) => account.tick(INSTRUMENT_KEY, 112)],
    { qty: 2, cash: 1012 },
  ],
])('the changes of two devices are merged: %s', (_, here, there, wanted) => {
  const base = createFundedAccount(1000);
  placeMarketOrder(base, 'buy', 1, 100);
  placeMarketOrder(base, 'buy', 5, 100, { type: 'limit', price: 90 });
  const record = mergePaperRecords(base.d, after(base, ...here), after(base, ...there));
  expect({ qty: held(record), cash: record?.cash }).toMatchObject(wanted);
});

test('an order that one device filled or cancelled days ago stays closed, even if it is still open on the other device', () => {
  const base = createFundedAccount(1000);
  placeMarketOrder(base, 'buy', 1, 100, { type: 'limit', price: 90, tp: 110, sl: 50 });
  const calledOff = placeMarketOrder(base, 'buy', 1, 100, { type: 'limit', price: 80 }).order?.id ?? '';
  const here = after(
    base,
    (account) => account.cancel(calledOff),
    goesTo(90),
    goesTo(110),
    () => vi.advanceTimersByTime(2 * DAY),
    buys(1),
  );
  for (const there of [after(base, buys(1)), after(base, goesTo(90), buys(1))])
    for (const sides of [[here, there] as const, [there, here] as const]) {
      const account = new PaperAccount(mergePaperRecords(base.d, ...sides) ?? base.d);
      account.tick(INSTRUMENT_KEY, 40);
      expect([account.openOrders(), account.position(INSTRUMENT_KEY)?.qty]).toEqual([[], 2]);
    }
});

test('the stop loss of a whole position survives the merge after the take profit of a part has filled', () => {
  const base = createFundedAccount(1000);
  const here = after(
    base,
    buys(1, { tp: 110, sl: 90 }),
    buys(1, { tp: 120 }),
    (account) => account.bracket(INSTRUMENT_KEY, { sl: 95 }, 100),
    goesTo(110),
  );
  const there = after(base, (account) => placeMarketOrder(account, 'buy', 1, 100, { key: 'x:B' }));
  for (const sides of [[here, there] as const, [there, here] as const]) {
    const merged = mergePaperRecords(base.d, ...sides);
    const open = merged?.orders.filter(({ status }) => status === 'open');
    expect(open?.map(({ role, qty, price }) => [role, qty, price])).toEqual(
      expect.arrayContaining([
        ['sl', 1, 95],
        ['tp', 1, 120],
      ]),
    );
  }
});

test('an account that was reset on one device is not merged with its earlier data', () => {
  const base = createFundedAccount(1000);
  placeMarketOrder(base, 'buy', 1, 100);
  expect(
    mergePaperRecords(
      base.d,
      after(base, buys(1)),
      after(base, (account) => account.reset(50)),
    ),
  ).toBeNull();
});
