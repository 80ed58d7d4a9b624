import { assert, array, constantFrom, integer, property, record, shuffledSubarray } from 'fast-check';
import { describe, expect, it } from 'vitest';
import type { ComputedDiary } from '../document/computed-diary';
import {
  closeDay,
  markClosingPricesForRecheck,
  applyMoreReliableClosingPrices,
  findMissingClosingPrices,
  listUnclosedDays,
} from './close-day';
import {
  computeDiaryOn,
  createClosedDay,
  createCoin,
  createDiary,
  createOperation,
  getTestRubleRate,
} from '../fixture';
import { NO_BITCOIN_AND_USDC_PRICES } from '../rates/market-snapshot';
import type { Amounts, Baseline, Day, DayView, Diary } from '../types';
import { addDays } from '../../foundation/time/days';

const TODAY = '2024-03-10';

function close(computed: ComputedDiary, day: Day, closes: Amounts): ComputedDiary {
  const next = closeDay(
    computed,
    day,
    closes,
    { src: 'auto', fx: getTestRubleRate(day) },
    NO_BITCOIN_AND_USDC_PRICES,
    TODAY,
  );
  if (!next) throw new Error(`${day} is closed`);
  return next;
}

function span(days: Day[]): string {
  return `${days.length}: ${days[0]} … ${days.at(-1)}`;
}

const figures = ({ d, usd, rub, btc, cats, a, flow, pnl, ret, cur: currency }: DayView) => ({
  d,
  usd,
  rub,
  btc,
  cats,
  a,
  flow,
  pnl,
  ret,
  cur: currency,
});
const prices = (day: Day): Amounts => ({ BTC: 1000 + Number(day.slice(8)), ETH: 50 - Number(day.slice(8)) });
const deposit = (day: Day) => createOperation(day, 'deposit', { asset: 'BTC', qty: 1, price: 1000 });
const baseline: Baseline = { d: '2024-03-05', q: {}, alloc: {}, flow: 0 };

describe('the days to close', () => {
  it.each<[name: string, doc: Partial<Diary>, expected: string]>([
    ['none without operations', {}, '0: undefined … undefined'],
    [
      'none when yesterday is closed',
      { ops: [deposit('2024-03-09')], days: [createClosedDay('2024-03-09', {})] },
      '0: undefined … undefined',
    ],
    ['from the first operation', { ops: [deposit('2024-02-29')] }, '10: 2024-02-29 … 2024-03-09'],
    ['the last 400 at most', { ops: [deposit('2022-01-01')] }, '400: 2023-02-04 … 2024-03-09'],
    [
      'after the last closed one',
      { ops: [deposit('2024-03-07')], days: [createClosedDay('2024-03-07', {})] },
      '2: 2024-03-08 … 2024-03-09',
    ],
    [
      'an operation dated back gets days of its own first',
      { ops: [deposit('2024-02-20')], days: [createClosedDay('2024-03-01', {}), createClosedDay('2024-03-07', {})] },
      '17: 2024-02-20 … 2024-03-09',
    ],
    [
      'from the first reward of coins that earn, without any operation',
      { stakes: [{ id: 's', asset: 'ETH', qty: 1, apr: 5, term: 0, start: '2024-03-05', payout: 'D' }] },
      '4: 2024-03-06 … 2024-03-09',
    ],
    [
      'but none before a report history',
      { ops: [deposit('2024-02-20')], baseline, days: [{ d: '2024-03-05', src: 'excel', usd: 1 }] },
      '4: 2024-03-06 … 2024-03-09',
    ],
  ])('%s', (_, fields, expected) => {
    expect(span(listUnclosedDays(computeDiaryOn(createDiary(fields), TODAY), TODAY))).toBe(expected);
  });
});

describe('closing a day', () => {
  it('stores closing prices and exchange rates, but no holdings and no price of cash', () => {
    const doc = createDiary({
      ops: [deposit('2024-03-08')],
      days: [createClosedDay('2024-03-08', { BTC: 1000, ETH: 50 })],
    });
    doc.settings.fxBest = { at: Date.now(), sell: { rate: 92 }, buy: { rate: 93 } };
    const computed = closeDay(
      computeDiaryOn(doc, TODAY),
      '2024-03-09',
      { BTC: 1100 },
      {},
      NO_BITCOIN_AND_USDC_PRICES,
      TODAY,
    );
    expect(computed?.doc.days.at(-1)).toEqual({
      d: '2024-03-09',
      src: 'close',
      assets: { BTC: { p: 1100 } },
      fx: 92,
      fxBuy: 93,
      btcPx: 1100,
      rules: 3,
    });
    expect(computed?.views.at(-1)).toMatchObject({ d: '2024-03-09', usd: 1100, pnl: 100, ret: 0.1 });
    expect(computed && closeDay(computed, '2024-03-09', { BTC: 5 }, {}, NO_BITCOIN_AND_USDC_PRICES, TODAY)).toBeNull();
  });

  it('stores no prices for other days: missing prices are interpolated when they are read', () => {
    const doc = createDiary({
      ops: [deposit('2024-03-01')],
      days: [createClosedDay('2024-03-01', { BTC: 1000 }), createClosedDay('2024-03-08', { BTC: 5000, ETH: 50 })],
    });
    const computed = close(computeDiaryOn(doc, TODAY), '2024-03-03', {});
    expect(computed.doc.days.find((day) => day.d === '2024-03-03')?.assets).toEqual({});
    // The price is interpolated between 1000 and 5000, with the same percentage change on each of the seven days.
    expect(computed.viewByDate.get('2024-03-03')?.usd).toBeCloseTo(1000 * 5 ** (2 / 7));
  });

  it('is possible again for a day before the first operation, after that operation was moved to a later date', () => {
    const doc = createDiary({ ops: [deposit('2024-03-01')] });
    let computed = close(computeDiaryOn(doc, TODAY), '2024-03-01', { BTC: 1000 });
    computed = close(computed, '2024-03-02', { BTC: 1500 });
    doc.ops = [deposit('2024-03-02')];
    computed = computeDiaryOn(doc, TODAY);
    expect(computed.views.map((view) => [view.d, view.ret])).toEqual([['2024-03-02', 0]]);
    doc.ops = [deposit('2024-03-09')];
    computed = close(computeDiaryOn(doc, TODAY), '2024-03-01', { BTC: 900 });
    expect(computed.doc.days.map((day) => [day.d, day.assets?.['BTC']?.p])).toEqual([
      ['2024-03-01', 900],
      ['2024-03-02', 1500],
    ]);
  });

  const change = record({
    day: integer({ min: 0, max: 8 }),
    type: constantFrom('deposit', 'withdraw', 'income', 'loss'),
    asset: constantFrom('BTC', 'ETH', 'USDT'),
    qty: integer({ min: 1, max: 5 }),
  });

  it('gives the same figures in whatever order days are closed, one by one or all at once', () => {
    const days = Array.from({ length: 9 }, (_, i) => addDays('2024-03-01', i));
    assert(
      property(array(change, { minLength: 1, maxLength: 12 }), shuffledSubarray(days), (changes, order) => {
        const ops = [
          createOperation('2024-03-01', 'deposit', { asset: 'BTC', qty: 1, price: 1000 }),
          ...changes.map(({ day, ...fields }) => createOperation(addDays('2024-03-01', day), fields.type, fields)),
        ];
        let computed = computeDiaryOn(createDiary({ ops }), TODAY);
        for (const day of order) computed = close(computed, day, prices(day));
        const together = order.map((day) => createClosedDay(day, prices(day), { btcPx: prices(day)['BTC'] ?? null }));
        const atOnce = computeDiaryOn(createDiary({ ops, days: together }), TODAY);
        expect(computed.views.map(figures)).toEqual(atOnce.views.map(figures));
      }),
    );
  });
});

const seen = (day: Day, prices: Amounts) => createClosedDay(day, prices, { awaits: Object.keys(prices) });

describe('closing prices that arrive later', () => {
  it('are missing where a day has no price or only a live price', () => {
    const doc = createDiary({
      assets: [
        createCoin('BTC'),
        createCoin('OLD', { sym: null }),
        createCoin('AAPL', { source: 'tv', tv: 'NASDAQ:AAPL', sym: null }),
      ],
      ops: ['BTC', 'OLD', 'AAPL'].map((asset) =>
        createOperation('2024-03-01', 'deposit', { asset, qty: 1, price: 170 }),
      ),
      days: [
        createClosedDay('2024-03-01', { AAPL: 170 }),
        seen('2024-03-02', { BTC: 1100 }),
        createClosedDay('2024-03-03', { BTC: 1 }),
      ],
    });
    expect(findMissingClosingPrices(computeDiaryOn(doc, TODAY))).toEqual([
      { d: '2024-03-01', id: 'BTC' },
      { d: '2024-03-02', id: 'AAPL' },
      { d: '2024-03-03', id: 'AAPL' },
      { d: '2024-03-02', id: 'BTC', seen: true },
    ]);
  });

  it('replace only less reliable prices, except prices that are marked for a recheck', () => {
    const doc = createDiary({
      ops: [deposit('2024-03-01')],
      days: [
        createClosedDay('2024-03-01', {}),
        seen('2024-03-02', { BTC: 1100 }),
        createClosedDay('2024-03-03', { BTC: 1200 }),
      ],
    });
    const told = (p: number, final: boolean) =>
      applyMoreReliableClosingPrices(
        computeDiaryOn(doc, TODAY),
        doc.days.map(({ d }) => ({ d, id: 'BTC', p, final })),
      );
    const known = () => doc.days.map(({ assets, btcPx, awaits }) => [assets?.['BTC']?.p, btcPx, awaits?.length ?? 0]);
    expect([told(5, false), known()]).toEqual([
      1,
      [
        [5, 5, 1],
        [1100, 1100, 1],
        [1200, 1200, 0],
      ],
    ]);
    expect([told(7, true), known()[2]]).toEqual([2, [1200, 1200, 0]]);
    markClosingPricesForRecheck(doc, (_, day) => day === '2024-03-03');
    expect([told(8, false), told(9, true), known().flat()]).toEqual([0, 1, [7, 7, 0, 7, 7, 0, 9, 9, 0]]);
  });
});
