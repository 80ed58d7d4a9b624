// @vitest-environment happy-dom
import { afterEach, expect, it, vi } from 'vitest';
import { closed, diary, op } from '../../diary/fixture';
import { startApp } from '../fixture';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

it('days that were reckoned by the exchangers stay among theirs when the bank counts from now on', async () => {
  vi.useFakeTimers({ now: new Date('2024-03-12T09:00') });
  const doc = diary({
    ops: [op('2024-03-04', 'deposit', { asset: 'USDT', qty: 1000, price: 1 })],
    days: [
      closed('2024-03-04', {}, { fx: 76, fxBuy: 77 }),
      closed('2024-03-05', {}, { fx: 76.2, fxAway: { RUB: 1 } }),
      closed('2024-03-06', {}, { fx: 76.4, fxBuy: 77.4 }),
      // The market stood in for the bank.
      closed('2024-03-07', {}, { fx: 77.3, fxAway: { RUB: 0.5 } }),
    ],
  });
  Object.assign(doc.settings, { fxMode: 'cbr' });
  const { app, market } = await startApp(doc);
  market.rates = ['04', '05', '06', '07'].map((day) => ({ d: `2024-03-${day}`, v: 78 }));
  await app.backfillFx();
  expect(doc.days.map(({ fx }) => fx)).toEqual([76, 76.2, 76.4, 78]);
});
