import { expect, it } from 'vitest';
import { createClosedDay, createCoin, createDiary } from '../fixture';
import { carryOverExchangeRates, mergeExchangerQuotes, archivePastExchangerQuotes } from '../rates/exchanger-history';
import type { Diary } from '../types';
import { migrateExchangerQuotesToSettings, applyExchangerQuotesToClosedDays } from './apply-exchanger-quotes';
import { createAssetsByCurrencyLookup } from '../document/asset-currency';

const TODAY = '2024-03-10';
const rub = (rate: number) => ({ RUB: { rate, buy: rate + 1 } });
/**
 * Creates an exchanger quote for rubles that was received while the market rate was unknown. It contains the time of
 * the quote instead of the market rate.
 */
const rubAt = (day: string, rate: number) => ({ RUB: { ...rub(rate).RUB, at: new Date(`${day}T12:00`).getTime() } });
const best = (day: string, rate: number) => ({
  at: new Date(`${day}T12:00`).getTime(),
  sell: { rate },
  buy: { rate: rate + 1 },
});

function heardBy(fields: Partial<Diary['settings']>): Diary {
  const doc = createDiary();
  Object.assign(doc.settings, { fxMode: 'bestchange', ...fields });
  return doc;
}

it('stored exchanger quotes replace the rates of closed days, except in reports and on days with the manual rate', () => {
  const doc = heardBy({
    fxManual: 77,
    heard: { '2024-03-06': rub(80), '2024-03-07': rub(90), '2024-03-08': rub(100) },
  });
  doc.assets.push(createCoin('SBER', { source: 'tv', tv: 'MOEX:SBER', cur: 'RUB', sym: null }));
  doc.days = [
    createClosedDay('2024-03-05', {}, { fx: 70 }),
    createClosedDay('2024-03-06', {}, { fx: 77 }),
    { d: '2024-03-07', src: 'excel', fx: 60 },
    createClosedDay('2024-03-08', { SBER: 2 }, { fx: 50, fxBuy: 51 }),
  ];
  expect(applyExchangerQuotesToClosedDays(doc, createAssetsByCurrencyLookup(doc))).toBe(1);
  expect(doc.days.map(({ fx }) => fx)).toEqual([70, 77, 60, 100]);
  expect(doc.days[3]).toMatchObject({ fxBuy: 101, assets: { SBER: { p: 1 } } });
  expect(applyExchangerQuotesToClosedDays(doc, createAssetsByCurrencyLookup(doc))).toBe(0);
});

it('quotes that earlier versions stored in the diary are moved to the settings', () => {
  const doc = heardBy({ heard: { '2024-03-07': rub(92) } });
  doc.days = [
    createClosedDay('2024-03-07', {}, { fx: 93, fxBuy: 94 }),
    createClosedDay('2024-03-08', {}, { fxs: { KZT: 450 }, fxb: { KZT: 460 } }),
  ];
  const offered = { '2024-03-09': { sell: { RUB: 95 }, buy: { RUB: 96 } } };
  doc.live = { d: TODAY, prices: {}, offered, ts: 0, fx: null, btcPx: null, fxs: null };
  migrateExchangerQuotesToSettings(doc);
  expect(doc.settings.heard).toEqual({
    '2024-03-07': rub(92),
    '2024-03-08': { KZT: { rate: 450, buy: 460 } },
    '2024-03-09': rub(95),
  });
  expect(doc.live).not.toHaveProperty('offered');
});

it('the last quote of a day is archived once the day is over, and later quotes don’t replace it', () => {
  const { settings } = heardBy({ fxBest: best(TODAY, 95) });
  expect([archivePastExchangerQuotes(settings, TODAY), settings.heard]).toEqual([false, undefined]);
  expect([archivePastExchangerQuotes(settings, '2024-03-11'), settings.heard]).toEqual([
    true,
    { [TODAY]: rubAt(TODAY, 95) },
  ]);
  settings.fxBest = best(TODAY, 99);
  expect([archivePastExchangerQuotes(settings, '2024-03-11'), settings.heard]).toEqual([
    false,
    { [TODAY]: rubAt(TODAY, 95) },
  ]);
});

it('a quote dated one day ahead, as after a flight to the west, is archived, but one dated two days ahead by a wrong clock is not', () => {
  const heardOn = (today: string) => {
    const { settings } = heardBy({ fxBest: best(TODAY, 95) });
    archivePastExchangerQuotes(settings, today);
    return settings.heard;
  };
  expect(['2024-03-09', '2024-03-08'].map(heardOn)).toEqual([{ [TODAY]: rubAt(TODAY, 95) }, undefined]);
});

it('a day that ended with the manual rate keeps it after the user switches back to exchanger quotes', () => {
  const doc = heardBy({ fxMode: 'manual', fxManual: 85, fxBest: best('2024-03-08', 95) });
  doc.days = [createClosedDay('2024-03-08', {}, { fx: 85 })];
  archivePastExchangerQuotes(doc.settings, TODAY);
  Object.assign(doc.settings, { fxMode: 'bestchange', fxManual: 90 });
  expect([
    archivePastExchangerQuotes(doc.settings, TODAY),
    applyExchangerQuotesToClosedDays(doc, createAssetsByCurrencyLookup(doc)),
  ]).toEqual([false, 0]);
});

it('a copy that replaces the diary gets the quotes received on this device, also if the copy has newer ones', () => {
  const { settings } = heardBy({ fxBest: best('2024-03-09', 95) });
  const copy = heardBy({ fxBest: best(TODAY, 97), heard: { '2024-03-08': rub(90) } }).settings;
  carryOverExchangeRates(settings, copy, TODAY, false);
  expect([copy.fxBest?.sell?.rate, copy.heard]).toEqual([
    97,
    { '2024-03-08': rub(90), '2024-03-09': rubAt('2024-03-09', 95) },
  ]);
});

const told = (rate: number, more = {}) => ({ [TODAY]: { RUB: { rate, ...more } } });

it('of two devices’ quotes for a day, the one adjusted furthest to midnight counts, and of equal ones the account’s', () => {
  const words = [told(90), told(91, { at: 5 }), told(92, { market: 89 }), told(93, { market: 89, over: true })];
  const kept = (account: number, device: number) =>
    mergeExchangerQuotes(words[account], words[device])[TODAY]?.['RUB']?.rate;
  expect([kept(0, 1), kept(1, 0), kept(1, 2), kept(2, 1), kept(2, 3), kept(3, 2)]).toEqual([91, 91, 91, 92, 93, 93]);
  expect(mergeExchangerQuotes(told(95, { over: true }), words[3])).toEqual(told(95, { over: true }));
});

it('only the quotes of the newest 400 days are kept', () => {
  const days = Array.from({ length: 500 }, (_, i) => new Date(Date.UTC(2023, 0, 1 + i)).toISOString().slice(0, 10));
  const heard = mergeExchangerQuotes(undefined, Object.fromEntries(days.map((day) => [day, rub(90)])));
  expect(Object.keys(heard)).toEqual(days.slice(-400));
});
