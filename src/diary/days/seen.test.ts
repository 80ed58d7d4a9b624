import { expect, it } from 'vitest';
import { bookOf, closed, coin, diary, op } from '../fixture';
import type { Diary } from '../types';
import { handOnRates, keepOffers, offerSeen, ROUBLE_RATE } from './seen';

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

it('offers what was seen and heard to the days that another device has closed, once, and keeps it for open ones', () => {
  const doc = diary({
    ops: ['BTC', 'ETH', 'SBER'].map((asset) => op('2024-03-07', 'deposit', { asset, qty: 1, price: 1 })),
    days: [closed('2024-03-07', { BTC: 5 }, { fx: 90 }), closed('2024-03-08', { SBER: 2 }, { fx: 80 })],
    live: live({
      ended: { '2024-03-07': { BTC: 6, ETH: 7, SBER: 3, [ROUBLE_RATE]: 60 }, '2024-03-09': { BTC: 8 } },
      offered: { '2024-03-08': { sell: { RUB: 100 }, buy: { RUB: 101 } } },
    }),
  });
  doc.assets.push(coin('SBER', { source: 'tv', tv: 'MOEX:SBER', cur: 'RUB', sym: null }));
  expect(offerSeen(bookOf(doc, TODAY), TODAY)).toBe(true);
  // In roubles the share costs the 180 that were seen, and the 160 that were closed at.
  expect(doc.days).toMatchObject([
    { fx: 90, assets: { BTC: { p: 5 }, ETH: { p: 7 }, SBER: { p: 2 } }, awaits: ['ETH', 'SBER'] },
    { fx: 100, fxBuy: 101, assets: { SBER: { p: 1.6 } } },
  ]);
  expect([doc.live?.ended, doc.live?.offered]).toEqual([{ '2024-03-09': { BTC: 8 } }, undefined]);
  expect(offerSeen(bookOf(doc, TODAY), TODAY)).toBe(false);
});

const heard = (fx: number) => ({ fx, fxBuy: fx + 1 });
const offer = (rate: number) => ({ sell: { RUB: rate }, buy: { RUB: rate + 1 } });

it('hands on what the exchangers have said to a diary that takes this one’s place', () => {
  const days = [closed('2024-03-07', {}, heard(93)), closed('2024-03-08', {}), closed('2024-03-09', {}, heard(95))];
  const from = diary({ days, live: live({ offered: { [TODAY]: offer(96) } }) });
  const other = diary({ days: [closed('2024-03-07', {}, heard(92)), closed('2024-03-09', {}, { fx: 90 })] });
  handOnRates(from, other);
  expect(other.live?.offered).toEqual({ '2024-03-09': offer(95), [TODAY]: offer(96) });
});

it('notes what the settings still tell of an earlier day, unless that day has heard better', () => {
  const [d, today] = ['2024-03-09', TODAY];
  const heardOn = (fields: Partial<Diary>): Diary => {
    const doc = diary(fields);
    const at = new Date(`${d}T12:00`).getTime();
    Object.assign(doc.settings, { fxMode: 'bestchange', fxBest: { at, sell: { rate: 95 }, buy: { rate: 96 } } });
    keepOffers(bookOf(doc, today), today);
    return doc;
  };
  expect(heardOn({ days: [closed(d, {}, { fx: 90 })] }).live?.offered).toEqual({ [d]: offer(95) });
  expect(heardOn({ live: live({ offered: { [d]: offer(94) } }) }).live?.offered).toEqual({ [d]: offer(94) });
  expect(heardOn({ days: [closed(d, {}, heard(93))] }).live).toBeNull();
});
