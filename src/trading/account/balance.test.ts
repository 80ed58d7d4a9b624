import * as fc from 'fast-check';
import { expect, test } from 'vitest';
import { sum } from '../../foundation/lists';
import type { PaperAccount } from './account';
import { createFundedAccount } from './fixture';
import { isLossLimitedToMargin } from './margin';
import { side, anyAccountStep, type } from './steps-fixture';
import { repairPaperRecord } from './repair';

/**
 * Returns whether an order that may only reduce or close a position has enlarged or reversed one. The positions are
 * computed from the account's trades.
 */
function enlargedByClosing({ d: record }: PaperAccount): boolean {
  const closing = record.orders.filter((order) => order.status === 'filled' && (order.reduce || order.closing));
  const held = new Map<string, number>();
  return record.fills.toReversed().some(({ key, side, qty, price, type }) => {
    const before = held.get(key) ?? 0;
    const after = before + (side === 'buy' ? qty : -qty);
    held.set(key, after);
    const closes = closing.some(
      (o) => o.key === key && o.side === side && o.type === type && o.qty === qty && o.fillPrice === price,
    );
    return closes && Math.abs(before) - Math.abs(after) < qty - 1e-7;
  });
}

test('after any actions the balance is the deposit plus results less fees, and closing orders never enlarge a position', () => {
  fc.assert(
    fc.property(fc.array(anyAccountStep, { maxLength: 60, size: 'max' }), (all) => {
      const account = createFundedAccount(2000, { fee: 0.1, lev: 10 });
      for (const one of all) {
        one(account);
        const { start, cash, fills } = account.d;
        expect(cash).toBeCloseTo(start + sum(fills, ({ pnl, fee }) => pnl - fee), 5);
        expect(account.summary().realized).toBeCloseTo(cash - start, 5);
        expect(cash > -1e-9 || account.positions().some(([, open]) => !isLossLimitedToMargin(account.d, open))).toBe(
          true,
        );
      }
      for (const { key, side } of account.openOrders().filter(({ reduce }) => reduce))
        expect(Math.sign(account.position(key)?.qty ?? 0)).toBe(side === 'sell' ? 1 : -1);
      expect(enlargedByClosing(account)).toBe(false);
      expect(repairPaperRecord(JSON.parse(JSON.stringify(account.d)))).toEqual(account.d);
    }),
    { numRuns: 300, seed: 1 },
  );
});

test('without price jumps, nobody can withdraw more than was paid in and won', () => {
  const act = fc.oneof(
    fc.record({ to: fc.integer({ min: 60, max: 140 }) }),
    fc.record({ side, qty: fc.integer({ min: 1, max: 90 }) }),
    fc.record({ side, qty: fc.integer({ min: 1, max: 90 }), type, price: fc.integer({ min: 60, max: 140 }) }),
    fc.record({ moved: fc.nat(2) }),
    fc.record({ mode: fc.constantFrom('cross', 'isolated'), lev: fc.constantFrom(null, 1, 10, 50) }),
    fc.record({ share: fc.constantFrom(0.5, 1) }),
  );
  fc.assert(
    fc.property(fc.array(act, { maxLength: 12, size: 'max' }), (acts) => {
      const account = createFundedAccount(1000, { lev: 10, mode: 'cross' });
      let now = 100;
      for (const one of acts) {
        if ('to' in one) for (; now !== one.to; now += Math.sign(one.to - now) / 8) account.tick('x:A', now);
        else if ('side' in one) account.place({ key: 'x:A', mkt: now, ...one });
        else if ('moved' in one) account.modify(account.openOrders()[one.moved]?.id ?? '', { price: now }, now);
        else if ('mode' in one) account.setMargin(one.lev, one.mode);
        else account.deposit(-one.share * account.free(() => now), () => now);
      }
      account.close('x:A', now);
      const won = sum(account.d.fills, ({ side, qty, price }) => (side === 'sell' ? qty * price : -qty * price));
      // The price moves in steps, so a liquidation can happen up to an eighth of a dollar after its price is reached.
      // The tolerance of $20 covers this difference.
      expect(account.d.cash - account.d.start).toBeLessThan(won + 20);
    }),
    { numRuns: 1000, seed: 1 },
  );
});
