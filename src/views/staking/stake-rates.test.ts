import { expect, test } from 'vitest';
import type { Stake } from '../../diary/types';
import type { EarnProduct } from '../../market/rates/earn';
import { updateStakeRate } from './stake-rates';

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
