import { expect, it } from 'vitest';
import { computeDiaryOn, createClosedDay, createCoin, createDiary, createOperation } from '../fixture';
import type { Diary } from '../types';
import { applyLivePricesToClosedDays, getLiveRateKey } from './apply-live-prices';

const TODAY = '2024-03-10';
const live = (more: object): Diary['live'] => ({
  d: TODAY,
  prices: {},
  ts: 0,
  fx: null,
  btcPx: null,
  fxs: null,
  ...more,
});

it('this device’s live prices and exchanger quotes complete days that another device has closed, and are kept for unclosed days', () => {
  const doc = createDiary({
    ops: ['BTC', 'ETH', 'SBER'].map((asset) => createOperation('2024-03-07', 'deposit', { asset, qty: 1, price: 1 })),
    days: [
      createClosedDay('2024-03-07', { BTC: 5 }, { fx: 90 }),
      createClosedDay('2024-03-08', { SBER: 2 }, { fx: 80 }),
    ],
    live: live({
      ended: { '2024-03-07': { BTC: 6, ETH: 7, SBER: 3, [getLiveRateKey('RUB')]: 60 }, '2024-03-09': { BTC: 8 } },
    }),
  });
  doc.settings.heard = { '2024-03-08': { RUB: { rate: 100, buy: 101 } } };
  doc.assets.push(createCoin('SBER', { source: 'tv', tv: 'MOEX:SBER', cur: 'RUB', sym: null }));
  expect(applyLivePricesToClosedDays(computeDiaryOn(doc, TODAY), TODAY)).toBe(true);
  // SBER keeps its price in rubles: 180 as a live price, and 160 as a closing price.
  expect(doc.days).toMatchObject([
    { fx: 90, assets: { BTC: { p: 5 }, ETH: { p: 7 }, SBER: { p: 2 } }, awaits: ['ETH', 'SBER'] },
    { fx: 100, fxBuy: 101, assets: { SBER: { p: 1.6 } } },
  ]);
  expect(doc.live?.ended).toEqual({ '2024-03-09': { BTC: 8 } });
  expect(applyLivePricesToClosedDays(computeDiaryOn(doc, TODAY), TODAY)).toBe(false);
});

it('of two devices’ live prices for a day, the one received closest to midnight is kept, whichever comes first', () => {
  const [noon, evening] = [Date.parse('2024-03-08T12:00'), Date.parse('2024-03-08T20:00')];
  const doc = createDiary({
    ops: [createOperation('2024-03-07', 'deposit', { asset: 'BTC', qty: 1, price: 1 })],
    days: [createClosedDay('2024-03-08', { BTC: 5 }, { awaits: ['BTC'] })],
  });
  const tell = (p: number, at?: number) => {
    doc.live = live({ ended: { '2024-03-08': { BTC: p } }, ...(at && { heardAt: { '2024-03-08': { BTC: at } } }) });
    applyLivePricesToClosedDays(computeDiaryOn(doc, TODAY), TODAY);
    return doc.days[0]?.assets?.['BTC'];
  };
  expect(tell(6)).toEqual({ p: 5 });
  expect(tell(7, evening)).toEqual({ p: 7, at: evening });
  expect(tell(8, noon)).toEqual({ p: 7, at: evening });
});
