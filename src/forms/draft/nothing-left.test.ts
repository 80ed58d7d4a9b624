import { expect, it } from 'vitest';
import { computeDiaryOn, createDiary, createOperation } from '../../diary/fixture';
import { createOperationContext, createTestDraft, TODAY } from '../fixture';
import { validateAndCreateOperation } from './create-operation';
import { snapQuantityToBalance } from './final-amounts';
import type { OperationDraft } from './operation-draft';

it.each<[typed: Partial<OperationDraft>, amounts: number[]]>([
  [{ type: 'buy', asset: 'BTC', fund: 'USDT' }, [5000.1, 15_000.2]],
  [{ type: 'sell', asset: 'ETH', fund: 'ext' }, [200_000_000.1234, 300_000_000.2345]],
  [{ type: 'sell', asset: 'ETH', fund: 'ext' }, [700_000_000.1234, 200_000_000.2346]],
])('whoever gives away all that he has can do so, and has nothing left: %o of %j units', (typed, amounts) => {
  const asset = typed.type === 'buy' ? 'USDT' : 'ETH';
  const qty = amounts.reduce((sum, amount) => sum + amount);
  const doc = createDiary({ ops: [createOperation('2026-03-01', 'deposit', { asset, qty, price: 1 })] });
  for (const amount of amounts) {
    const draft: OperationDraft = { ...createTestDraft('sell'), ...typed, qty: amount, price: 1 };
    const { op, problem } = validateAndCreateOperation(draft, createOperationContext(draft, { doc }));
    expect(problem).toBeUndefined();
    if (op) doc.ops.push(createOperation(TODAY, op.type, op));
  }
  const { q, alloc } = computeDiaryOn(doc, TODAY).ledger.finalState;
  expect([q[asset], Object.values(alloc).filter(({ a }) => a[asset])]).toEqual([0, []]);
});

it.each<[qty: number, price: number, isEnough: boolean]>([
  [0.4001, 2499.4, true],
  [0.0023, 434_783, true],
  [0.4, 1000.004 / 0.4, true],
  [0.4001, 2499.5, false],
  [1002, 1, false],
])('1000 $ pay for %d units at %d $ only if the total exceeds them by rounding', (...trade) => {
  const [qty, price, isEnough] = trade;
  const ops = [createOperation('2026-03-01', 'deposit', { asset: 'USDT', qty: 1000, price: 1 })];
  const draft = createTestDraft('buy', { asset: 'BTC', qty, price });
  const { op } = validateAndCreateOperation(draft, createOperationContext(draft, { doc: createDiary({ ops }) }));
  if (op) ops.push(createOperation(TODAY, op.type, op));
  const { q } = computeDiaryOn(createDiary({ ops }), TODAY).ledger.finalState;
  expect([q['BTC'], q['USDT']]).toEqual(isEnough ? [qty, 0] : [undefined, 1000]);
});

it('whoever sells or moves all units gives away exactly what he holds, however many they are', () => {
  const held = 300_000_000.2345 + 500_000_000.1234 - 300_000_000.2345;
  expect(held).toBeLessThan(500_000_000.1234);
  expect(snapQuantityToBalance(500_000_000.1234, held)).toBe(held);
});
