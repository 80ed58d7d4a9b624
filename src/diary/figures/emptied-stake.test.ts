import { expect, it } from 'vitest';
import { computeDiaryOn, createDiary, createOperation } from '../fixture';
import { calculateStakePlan } from '../staking/plan';
import type { Stake } from '../types';
import { findOperationEmptyingStake } from './emptied-stake';

const STAKE: Stake = {
  id: 's',
  asset: 'ETH',
  qty: 100,
  apr: 36.5,
  term: 0,
  start: '2024-01-02',
  payout: 'D',
  compound: true,
};

/**
 * Computes a diary that held `bought` units before the stake started. `changes` are later deposits (positive) and
 * withdrawals (negative).
 */
function bookWith(bought: number, changes: readonly (readonly [day: string, units: number])[], stake = STAKE) {
  const ops = [['2024-01-01', bought] as const, ...changes].map(([d, units]) =>
    createOperation(d, units > 0 ? 'deposit' : 'withdraw', { asset: 'ETH', qty: Math.abs(units), price: 1 }),
  );
  return computeDiaryOn(createDiary({ ops, stakes: [stake] }), '2024-03-10');
}

it.each<[name: string, bought: number, changes: [string, number][], gone: string | undefined]>([
  ['nothing left', 100, [], undefined],
  ['a part left', 100, [['2024-02-01', -60]], undefined],
  [
    'all left in two parts',
    100,
    [
      ['2024-02-01', -60],
      ['2024-02-03', -43],
    ],
    '2024-02-03',
  ],
  [
    'all left and came back',
    100,
    [
      ['2024-02-01', -103],
      ['2024-02-05', 100],
    ],
    undefined,
  ],
  ['it always lay elsewhere', 5, [['2024-02-01', -8]], undefined],
])('the operation that took the last units of a stake out of the portfolio: %s', (_, bought, changes, gone) => {
  expect(findOperationEmptyingStake(bookWith(bought, changes), STAKE)?.d).toBe(gone);
});

it('a stake that ends on the day on which its units were withdrawn earns nothing after that day', () => {
  const units = calculateStakePlan(STAKE, '2024-02-01').principal;
  const left = [['2024-02-01', -units]] as const;
  expect(bookWith(100, left).ledger.finalState.q['ETH']).toBeGreaterThan(3);
  const gone = findOperationEmptyingStake(bookWith(100, left), STAKE);
  expect(bookWith(100, left, { ...STAKE, ended: gone?.d ?? null }).ledger.finalState.q['ETH']).toBe(0);
});
