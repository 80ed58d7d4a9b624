import { describe, expect, it } from 'vitest';
import {
  listCurrenciesWithDailyResults,
  listSelectedCurrencies,
  listShownFiatCodes,
  getStoredExchangeRates,
  hasDailyResultsInCurrency,
  changeExchangeRateSettings,
  storeExchangeRate,
} from '../document/currencies';
import { DiaryIndex } from '../document/diary-index';
import { createEmptyDiary } from '../document/document';
import { type BitcoinAndUsdcPrices, NO_BITCOIN_AND_USDC_PRICES } from './market-snapshot';
import {
  fillExchangeRatesBeforeFirstKnown,
  setDayResultsByCurrency,
  convertDollarsAtDayRate,
  getPnlInCurrency,
  getDayReturnInCurrency,
  getDayExchangeRate,
} from './day-in-currency';
import { getCurrentExchangeRate, type RateInputs, getBuyRate, getRatesExceptRubleAndBitcoin } from './current-rates';
import type { Settings } from '../settings';
import type { DayView } from '../types';

function view(fields: Partial<DayView> = {}): DayView {
  return {
    d: '2024-03-01',
    src: 'auto',
    fx: null,
    fxBuy: null,
    btcPx: null,
    fxs: null,
    ohlc: null,
    usd: 1000,
    rub: null,
    btc: null,
    cats: null,
    flow: 0,
    pnl: 0,
    ret: 0,
    prevUsd: null,
    cur: {},
    ...fields,
  };
}

function settings(fields: Partial<Settings> = {}): Settings {
  return {
    curList: ['USD', 'RUB', 'BTC', 'KZT', 'USDC'],
    fxMode: 'bestchange',
    fxManual: 90,
    fiats: {},
    ...fields,
  } as Settings;
}

function book(fields: Partial<Settings>, views: DayView[] = []): RateInputs {
  const doc = { ...createEmptyDiary(), settings: settings(fields) };
  return { doc, views, index: new DiaryIndex(doc), memo: new Map() };
}

describe('the currencies of a diary', () => {
  it.each<[list: string[], codes: string[], fiats: string[]]>([
    [[], ['RUB', 'BTC'], ['RUB']],
    [
      ['USD', 'RUB', 'BTC', 'KZT', 'USDC'],
      ['RUB', 'BTC', 'KZT', 'USDC'],
      ['RUB', 'KZT'],
    ],
    [
      ['KZT', 'USDT', 'KZT'],
      ['RUB', 'BTC', 'KZT'],
      ['RUB', 'KZT'],
    ],
  ])('%j', (list, codes, fiats) => {
    const own = settings({ curList: list });
    expect([listCurrenciesWithDailyResults(own), listShownFiatCodes(own)]).toEqual([codes, fiats]);
  });

  it('shows dollars when the list is missing, and dollar figures for codes that are not in it', () => {
    expect(listSelectedCurrencies({} as Settings)).toEqual(['USD']);
    expect(
      ['USD', 'USDT', 'EUR', null, 'KZT', 'RUB'].filter((currency) => hasDailyResultsInCurrency(settings(), currency)),
    ).toEqual(['KZT', 'RUB']);
  });

  it('keeps the settings of the ruble’s rate in separate keys', () => {
    const own = settings({ fxBest: { bank: { id: 42, name: 'Сбербанк' }, sell: { rate: 91 } } });
    changeExchangeRateSettings(own, 'RUB', { manual: 0 });
    changeExchangeRateSettings(own, 'RUB', { src: 'bestchange', bank: 42, bankName: 'Сбербанк' });
    expect(own).toMatchObject({ fxManual: 90, fxBest: { sell: { rate: 91 } } });
    changeExchangeRateSettings(own, 'RUB', { src: 'manual', manual: 95, bank: 7, bankName: 'Другой' });
    expect(own).toMatchObject({ fxMode: 'manual', fxManual: 95, fxBest: null });
    expect(own.fiats['RUB']).toEqual({ bank: 7, bankName: 'Другой' });
  });

  it('removes the stored rate of a bank once another bank is chosen', () => {
    const own = settings();
    storeExchangeRate(own, 'KZT', 'cb', { value: 450 });
    storeExchangeRate(own, 'KZT', 'best', { bank: 1, sell: { rate: 460 } });
    changeExchangeRateSettings(own, 'KZT', { src: 'bestchange', bank: 2, bankName: 'Kaspi' });
    expect(getStoredExchangeRates(own, 'KZT')).toEqual({ cb: { value: 450 }, best: null });
  });
});

describe('the current exchange rate', () => {
  const NEXT_DAY = new Date('2024-03-02T12:00').getTime();
  const day = view({ fx: 88, btcPx: 50_000, fxs: { KZT: 440 } });
  const own: Partial<Settings> = { fiats: { KZT: { src: 'manual' } } };

  it.each<
    [
      name: string,
      code: string,
      fields: Partial<Settings>,
      views: DayView[],
      market: BitcoinAndUsdcPrices,
      expected: number | null,
    ]
  >([
    [
      'of the ruble at its bank, however old while no newer one is known',
      'RUB',
      { fxBest: { at: NEXT_DAY, sell: { rate: 92 } } },
      [day],
      NO_BITCOIN_AND_USDC_PRICES,
      92,
    ],
    [
      'but for what a day knows that has ended since',
      'RUB',
      { fxBest: { at: 1, sell: { rate: 92 } } },
      [day],
      NO_BITCOIN_AND_USDC_PRICES,
      88,
    ],
    ['before a bank answered: the last day has it', 'RUB', {}, [day], NO_BITCOIN_AND_USDC_PRICES, 88],
    ['without any day: the own rate', 'RUB', { fxManual: 95 }, [], NO_BITCOIN_AND_USDC_PRICES, 95],
    ['the number that new diaries come with is nobody’s rate', 'RUB', {}, [], NO_BITCOIN_AND_USDC_PRICES, null],
    ['unless the user counts by it', 'RUB', { fxMode: 'manual' }, [], NO_BITCOIN_AND_USDC_PRICES, 90],
    [
      'by the central bank',
      'RUB',
      { fxMode: 'cbr', fxCbr: { value: 91, ts: NEXT_DAY } },
      [day],
      NO_BITCOIN_AND_USDC_PRICES,
      91,
    ],
    ['by an own rate that is missing: the last day', 'KZT', own, [day], NO_BITCOIN_AND_USDC_PRICES, 440],
    [
      'then the official one',
      'KZT',
      { ...own, fxLive: { KZT: { cb: { value: 455 } } } },
      [],
      NO_BITCOIN_AND_USDC_PRICES,
      455,
    ],
    ['or none', 'KZT', own, [], NO_BITCOIN_AND_USDC_PRICES, null],
    ['of bitcoin from the market', 'BTC', {}, [day], { btc: 40_000, usdc: null }, 1 / 40_000],
    ['of bitcoin from the last day', 'BTC', {}, [day], NO_BITCOIN_AND_USDC_PRICES, 1 / 50_000],
    ['of bitcoin, unknown', 'BTC', {}, [], NO_BITCOIN_AND_USDC_PRICES, null],
    ['of USDC', 'USDC', {}, [], { btc: null, usdc: 0.8 }, 1.25],
    ['of USDC without a quote', 'USDC', {}, [], NO_BITCOIN_AND_USDC_PRICES, 1],
  ])('%s', (_, currency, fields, views, market, expected) => {
    expect(getCurrentExchangeRate(book(fields, views), currency, market)).toBe(expected);
  });

  it('has a separate buying rate only if it comes from exchangers', () => {
    const best = { at: Date.now(), buy: { rate: 93 }, sell: { rate: 92 } };
    expect(getBuyRate(book({ fxBest: best }), 'RUB')).toBe(93);
    expect(getBuyRate(book({ fxBest: best, fxMode: 'cbr' }), 'RUB')).toBeNull();
  });

  it('is stored with a day only for currencies other than the ruble and bitcoin', () => {
    expect(
      getRatesExceptRubleAndBitcoin(book({ fxLive: { KZT: { cb: { value: 450 } } } }), NO_BITCOIN_AND_USDC_PRICES),
    ).toEqual({
      KZT: 450,
      USDC: 1,
    });
    expect(getRatesExceptRubleAndBitcoin(book({ curList: ['USD', 'EUR'] }), NO_BITCOIN_AND_USDC_PRICES)).toBeNull();
  });
});

describe('the exchange rate of a day', () => {
  it.each<[name: string, fields: Partial<DayView>, code: string, value: number | null, cost: number | null]>([
    ['rubles: the totals of a report for values, its stated rate for costs', { rub: 91_000, fx: 90 }, 'RUB', 91, 90],
    ['rubles of an empty portfolio', { usd: 0, rub: 0, fx: 90 }, 'RUB', 90, 90],
    ['rubles of a report without a total', { rub: 0, fx: 90 }, 'RUB', 90, 90],
    ['bitcoin', { btc: 0.02, btcPx: 40_000 }, 'BTC', 0.00002, 0.000025],
    ['another currency', { fxs: { KZT: 450 } }, 'KZT', 450, 450],
    ['an unknown rate', {}, 'KZT', null, null],
    ['dollars', {}, 'USDT', 1, 1],
  ])('%s', (_, fields, currency, value, cost) => {
    expect([getDayExchangeRate(view(fields), currency), getDayExchangeRate(view(fields), currency, true)]).toEqual([
      value,
      cost,
    ]);
  });

  it('is the current rate if the view of today has none', () => {
    expect(convertDollarsAtDayRate(view({ live: true }), 10, 'KZT', () => 450)).toBe(4500);
    expect(convertDollarsAtDayRate(view(), 10, 'KZT', () => 450)).toBeNull();
  });
});

describe('a day’s results in other currencies', () => {
  it('include the change of the exchange rate: a falling dollar causes a loss in rubles', () => {
    const before = view({ usd: 1000, rub: 100_000, fx: 100 });
    const day = view({ usd: 1500, rub: 135_000, fx: 90, flow: 500, pnl: 0 });
    setDayResultsByCurrency(day, before, ['RUB']);
    expect(day.cur['RUB']).toEqual({ pnl: -10_000, ret: -10_000 / 145_000 });
    expect([
      getPnlInCurrency(day, 'RUB'),
      getDayReturnInCurrency(day, 'RUB'),
      getPnlInCurrency(day, 'USD'),
      getDayReturnInCurrency(day, 'EUR'),
    ]).toEqual([-10_000, -10_000 / 145_000, 0, 0]);
  });

  it.each<[name: string, day: Partial<DayView>, before: DayView | null, expected: object]>([
    ['the first day: the dollar figures', { pnl: 50, ret: 0.05, rub: 90_000, fx: 90 }, null, { pnl: 4500, ret: 0.05 }],
    ['after a gap', { gap: 60, rub: 90_000, fx: 90 }, view({ rub: 50_000 }), { pnl: 0, ret: 0 }],
    [
      'nothing before, nothing brought in',
      { usd: 0, rub: 0, fx: 90 },
      view({ usd: 0, rub: 0, fx: 80 }),
      { pnl: 0, ret: 0 },
    ],
    [
      'a debt paid off: no capital, no return',
      { usd: 0, rub: 0, fx: 90, flow: 10 },
      view({ usd: -10, rub: -900, fx: 90 }),
      { pnl: 0, ret: 0 },
    ],
  ])('%s', (_, fields, before, expected) => {
    const day = view(fields);
    setDayResultsByCurrency(day, before, ['RUB']);
    expect(day.cur['RUB']).toEqual(expected);
  });
});

describe('a currency that is added later', () => {
  it('uses its first known rate for the days before it, and marks them', () => {
    const views = [view(), view({ fxs: { EUR: 0.9 } }), view({ fxs: { KZT: 450 } }), view({ fxs: { KZT: 460 } })];
    fillExchangeRatesBeforeFirstKnown(views, ['RUB', 'BTC', 'KZT'], () => 1);
    expect(views.map((one) => [one.fxs?.['KZT'], one.fxGuess])).toEqual([
      [450, true],
      [450, true],
      [450, undefined],
      [460, undefined],
    ]);
    expect(views[1]).toMatchObject({ fxs: { EUR: 0.9, KZT: 450 }, fxGuessed: ['KZT'] });
  });

  it('uses the current rate if no day has one', () => {
    const views = [view(), view()];
    fillExchangeRatesBeforeFirstKnown(views, ['KZT', 'EUR'], (currency) => (currency === 'KZT' ? 455 : null));
    expect(views.map((one) => one.fxs)).toEqual([{ KZT: 455 }, { KZT: 455 }]);
  });
});
