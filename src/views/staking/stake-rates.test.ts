import { expect, test, vi } from 'vitest';
import { engine } from '../../diary/engine';
import { createDiary } from '../../diary/fixture';
import { calculateStakePlan } from '../../diary/staking/plan';
import type { Stake } from '../../diary/types';
import { earn, type EarnProduct } from '../../market/rates/earn';
import { refreshStakeRates, updateStakeRate } from './stake-rates';
import { store } from '../../foundation/store';
import { addDays, getStartOfDay, getToday } from '../../foundation/time/days';
import { sleep } from '../../foundation/time/waiting';

const TODAY = '2024-03-15';

function follower(start = '2024-01-01'): Stake {
  const src = { ex: 'mexc', id: 'own', flex: false, days: 30, cur: 'USDT', at: 1 } as const;
  return { id: 's', asset: 'USDT', qty: 1000, apr: 5, term: 0, start, payout: 'D', src };
}

function product(differences: Partial<EarnProduct>): EarnProduct {
  const open = { min: null, max: null, newUser: false, soldOut: false };
  return { id: 'own', cur: 'USDT', flex: false, days: 30, apr: 6, base: 6, bonus: 0, ...open, ...differences };
}

test('a new rate applies from today, also if it comes from a product that replaced the followed one', () => {
  const stake = follower();
  const others = [{ newUser: true }, { days: 60 }, { cur: 'BTC' }, { flex: true }];
  const products = [...others.map((one) => product({ id: 'other', apr: 99, ...one })), product({ id: 'heir' })];
  expect(updateStakeRate(stake, products, TODAY, 7)).toBe(true);
  expect(stake).toMatchObject({
    apr: 6,
    src: { id: 'heir' },
    rates: [
      { d: '2024-01-01', apr: 5 },
      { d: TODAY, apr: 6 },
    ],
    log: [{ t: 7, d: TODAY, ch: [['apr', 5, 6]], auto: true }],
  });
});

test('a stake that hasn’t started yet takes a new rate without a history of rates', () => {
  const stake = follower('2024-03-22');
  updateStakeRate(stake, [product({})], TODAY, 7);
  expect(stake).toEqual({ ...follower('2024-03-22'), apr: 6 });
});

test.each([{ apr: 5.0000005 }, { apr: 0 }, { id: 'other', days: 60 }])(
  'a stake doesn’t change if the exchange offers a product with %o',
  (differences) => {
    const stake = follower();
    expect(updateStakeRate(stake, [product(differences)], TODAY, 7)).toBe(false);
    expect(stake).toEqual(follower());
  },
);

test('a stake with a fixed term takes a new rate only after a renewal', () => {
  const stake = { ...follower(), term: 30, autoRenew: true };
  if (stake.src) stake.src.at = getStartOfDay(stake.start);
  const offers = [
    ['2024-01-20', 6],
    ['2024-02-02', 7],
    ['2024-02-20', 8],
    ['2024-03-01', 7],
    ['2024-03-20', 9],
  ] as const;
  const changes = offers.filter(([day, apr]) => updateStakeRate(stake, [product({ apr })], day, getStartOfDay(day)));
  expect(changes).toEqual([['2024-02-02', 7]]);
});

test('a renewed term that pays at its end pays the new rate, also if the app notices the renewal days later', () => {
  const stake = { ...follower(), term: 30, autoRenew: true, payout: 'Y' };
  updateStakeRate(stake, [product({ apr: 10 })], '2024-02-05', getStartOfDay('2024-02-05'));
  const rewards = calculateStakePlan(stake, '2024-03-01').pays.map(({ q }) => (q * 365) / 30);
  expect(rewards).toEqual([50, 100].map((units) => expect.closeTo(units, 0)));
});

test('the rates in a combined portfolio are those of its members', async () => {
  const request = vi.spyOn(earn, 'mexc').mockResolvedValue([product({})]);
  const doc = createDiary({ stakes: [follower()] });
  engine.set(doc);
  expect(await refreshStakeRates()).toBe(1);
  engine.set({ ...doc, stakes: [follower()], settings: { ...doc.settings, pfKind: 'sum' } });
  expect(await refreshStakeRates()).toBe(0);
  expect(request).toHaveBeenCalledOnce();
});

test('a renewed stake whose rate has stayed the same is saved, so that it keeps this rate until its term ends', async () => {
  vi.spyOn(earn, 'mexc').mockResolvedValue([product({})]);
  const save = vi.spyOn(store, 'save').mockReturnValue();
  const renewed = { ...follower(addDays(getToday(), -40)), apr: 6, term: 30, autoRenew: true };
  engine.set(createDiary({ stakes: [renewed] }));
  const refresh = async () => {
    // The time of the next refresh is a later one.
    await sleep(2);
    return [await refreshStakeRates(), save.mock.calls.length];
  };
  expect([await refresh(), await refresh()]).toEqual([
    [0, 1],
    [0, 1],
  ]);
});
