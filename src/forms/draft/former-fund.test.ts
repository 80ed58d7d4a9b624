import { expect, it } from 'vitest';
import { momentOf } from '../../diary/document/moments';
import { draft, FUND, groundFor, holdings } from '../fixture';
import { shortage } from './shortage';

it('a purchase dated before the fund was deleted is helped by the fund of that day', () => {
  const doc = holdings();
  doc.categories = doc.categories.filter(({ name }) => name !== FUND);
  for (const one of doc.categories) if (one.name === 'BTC') one.fund = true;
  for (const asset of doc.assets) if (asset.cat === FUND) asset.cat = 'BTC';
  const d = '2026-03-08';
  doc.formerCats = [{ name: FUND, heir: 'BTC', fund: true, d, t: momentOf(d), assets: ['USDT'], manual: [] }];
  const buy = draft('buy', { d: '2026-03-05', asset: 'ETH', cat: 'ETH', payCat: 'ETH', fund: 'USDT', price: 2000 });
  const ground = { ...groundFor(buy, { doc }), fund: 'BTC' };
  expect(shortage(ground, { ...buy, qty: 1 })).toBeNull();
  expect(shortage(ground, { ...buy, qty: 6 })).toMatchObject({ have: 10_060, need: 12_000 });
});
