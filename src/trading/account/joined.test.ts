import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { deepCopy } from '../../foundation/helpers';
import { sum } from '../../foundation/lists';
import { Account } from './account';
import { funded, KEY, trade } from './fixture';
import { joined } from './joined';
import { repaired } from './repair';
import { steps } from './steps';
import type { PaperRecord } from './types';

/** The account of another device, after what happened there. */
function after({ d }: Account, ...acts: ((account: Account) => unknown)[]): PaperRecord {
  const account = new Account(deepCopy(d));
  for (const act of acts) act(account);
  return account.d;
}

const buys =
  (qty: number, more = {}) =>
  (account: Account) =>
    trade(account, 'buy', qty, 100, more);
const held = (d: PaperRecord | null): number | undefined => d?.pos[KEY]?.qty;

test('whatever two devices did, the joined account adds up, and no trade by hand is gone', () => {
  const acts = fc.array(steps, { maxLength: 15 });
  fc.assert(
    fc.property(acts, acts, acts, (before, here, there) => {
      const base = funded(2000, { fee: 0.1, lev: 10 });
      for (const act of before) act(base);
      const [one, other] = [after(base, ...here), after(base, ...there)];
      const d = joined(base.d, one, other);
      expect(d).not.toBeNull();
      const { start, cash, fills, orders } = d ?? one;
      expect(cash).toBeCloseTo(start + sum(fills, ({ pnl, fee }) => pnl - fee), 4);
      expect(repaired(JSON.parse(JSON.stringify(d)))).toEqual(d);
      const closing = new Set([...other.orders, ...orders].flatMap((order) => (order.closing ? [order.id] : [])));
      const byHand = other.fills.filter(({ type, order = '' }) => type === 'market' && !closing.has(order));
      const ids = new Set(fills.map(({ id }) => id));
      expect(byHand.filter(({ id }) => !ids.has(id))).toEqual([]);
      expect(joined(base.d, d, base.d)).toEqual(d);
      expect(joined(d, d, d)).toEqual(d);
    }),
    { numRuns: 500 },
  );
});

test.each<[string, ((account: Account) => unknown)[], ((account: Account) => unknown)[], object]>([
  ['trades of both', [buys(1)], [buys(2)], { qty: 4, cash: 1000 }],
  ['a top-up and a trade', [buys(1)], [(account) => account.deposit(500)], { qty: 2, cash: 1500 }],
  [
    'one position closed on both',
    [(account) => account.close(KEY, 110)],
    [(account) => account.close(KEY, 120)],
    { qty: 0 },
  ],
  [
    'an order that was cancelled on one and filled on the other',
    [(account) => account.cancel(account.openOrders()[0]?.id ?? '')],
    [(account) => account.tick(KEY, 80), buys(1)],
    { qty: 2 },
  ],
  [
    'a position opened and taken on the other',
    [buys(1)],
    [buys(1, { tp: 110 }), (account) => account.tick(KEY, 112)],
    { qty: 2, cash: 1012 },
  ],
])('%s', (_, here, there, wanted) => {
  const base = funded(1000);
  trade(base, 'buy', 1, 100);
  trade(base, 'buy', 5, 100, { type: 'limit', price: 90 });
  const d = joined(base.d, after(base, ...here), after(base, ...there));
  expect({ qty: held(d), cash: d?.cash }).toMatchObject(wanted);
});

test('an account that was begun anew is joined with nothing from before', () => {
  const base = funded(1000);
  trade(base, 'buy', 1, 100);
  expect(
    joined(
      base.d,
      after(base, buys(1)),
      after(base, (account) => account.reset(50)),
    ),
  ).toBeNull();
});
