import { array, assert, constantFrom, integer, property, record } from 'fast-check';
import { describe, expect, it } from 'vitest';
import { computeDiaryOn, createClosedDay, createDiary, createOperation } from '../fixture';
import { createLiveView } from '../days/live-view';
import { NO_BITCOIN_AND_USDC_PRICES } from '../rates/market-snapshot';
import { listDayViewsWithToday, listDayViewsInRange, findViewCoveringDay } from '../days/find-views';
import { calculateMoneyWeightedReturn, calculatePeriodStats } from './returns';
import { compareAllocationWithPlan, listAssetsByCategory } from './structure';
import type { DayRecord, Diary, Operation } from '../types';
import { createValueCandles } from './value-candles';
import { addDays } from '../../foundation/time/days';

const START = '2024-03-01';
const day = (n: number) => addDays(START, n - 1);

/** Creates a closed day for each of these bitcoin prices, from 1 March 2024 on. */
function closes(prices: number[]): DayRecord[] {
  return prices.map((BTC, i) => createClosedDay(day(i + 1), { BTC }));
}

function book(ops: Operation[], days: DayRecord[], fields: Partial<Diary> = {}) {
  return computeDiaryOn(createDiary({ ops, days, ...fields }), '2025-01-01');
}

const bitcoin = (n: number, qty: number, price = 1000) =>
  createOperation(day(n), qty > 0 ? 'deposit' : 'withdraw', { asset: 'BTC', qty: Math.abs(qty), price });
const cash = (n: number, qty: number) =>
  createOperation(day(n), qty > 0 ? 'deposit' : 'withdraw', { asset: 'USDT', qty: Math.abs(qty) });

describe('the statistics of a period', () => {
  it('equal those of a calculation by hand', () => {
    // The value starts at 1000 and rises by 10 %. Then 1100 are deposited and the value rises by 5 %, before it falls
    // by 20 %.
    const seen = book([bitcoin(1, 1), bitcoin(3, 1, 1100)], closes([1000, 1100, 1155, 924]));
    const result = calculatePeriodStats(seen);
    expect(result).toMatchObject({
      cur: 'USD',
      from: day(1),
      to: day(4),
      days: 4,
      pnl: 100 + 110 - 462,
      flows: 2100,
      pos: 2,
      neg: 1,
      best: { d: day(2), ret: 0.1 },
      worst: { d: day(4), pnl: -462 },
    });
    expect(result?.twr).toBeCloseTo(1.1 * 1.05 * 0.8 - 1, 12);
    expect(result?.maxDd).toBeCloseTo(-0.2, 12);
    expect(result?.base).toBeCloseTo(1000 + (1100 * 2) / 4, 9);
  });

  it('count a day with only a rounding error as neither a gain nor a loss', () => {
    const seen = book([cash(1, 1000)], closes([1, 1, 1]));
    const crumbs = { ...seen, views: seen.views.map((view, i) => ({ ...view, pnl: (i - 1) * 1e-12 })) };
    expect(calculatePeriodStats(crumbs)).toMatchObject({ pos: 0, neg: 0 });
  });

  it.each<[name: string, prices: number[], twr: number, maxDd: number, vol: number]>([
    ['a rise, then a fall', [1000, 1100, 880], -0.12, -0.2, 0.212132],
    ['a fall on its first day is no drawdown', [1000, 800, 880], -0.12, 0, 0.212132],
    ['a single day', [1000, 900], -0.1, 0, 0],
  ])('%s', (_, prices, twr, maxDd, vol) => {
    const result = calculatePeriodStats(book([bitcoin(1, 1)], closes(prices)), day(2));
    expect([result?.twr, result?.maxDd, result?.vol].map((figure) => Number(figure?.toFixed(6)) + 0)).toEqual([
      twr,
      maxDd,
      vol,
    ]);
  });

  it('are missing without a day, and are those in dollars for a currency that the diary does not use', () => {
    const seen = book([bitcoin(1, 1)], closes([1000, 1100]));
    expect(calculatePeriodStats(seen, '2025-01-01')).toBeNull();
    expect(calculatePeriodStats(seen, null, null, null, 'EUR')).toMatchObject({ cur: 'USD', pnl: 100 });
    expect(calculatePeriodStats(seen, null, null, null, 'BTC')).toMatchObject({ cur: 'BTC', pnl: 0 });
  });

  it('use today’s income, not the change of its value', () => {
    const seen = book([bitcoin(1, 1)], closes([1000]));
    const live = createLiveView(seen, { BTC: { p: 1000 } }, day(2), NO_BITCOIN_AND_USDC_PRICES);
    expect(calculatePeriodStats(seen, null, null, live)?.pnl).toBe(0);
    expect(calculatePeriodStats(seen, null, null, { ...live, pnl: 7, flow: -7 })?.pnl).toBe(7);
  });
});

describe('the money-weighted return', () => {
  it.each<[name: string, flow: Operation, base: number]>([
    ['money brought in works from the start of its day', cash(6, 1000), 1000 + (1000 * 5) / 10],
    ['money taken out works until the end of its day', cash(6, -500), 1000 - (500 * 4) / 10],
  ])('%s', (_, flow, base) => {
    const seen = book(
      [cash(0, 900), bitcoin(0, 0.1), flow],
      [createClosedDay(day(0), { BTC: 1000 }), ...closes([...Array(9).fill(1000), 2000])],
    );
    expect(calculateMoneyWeightedReturn(seen, listDayViewsInRange(seen, day(1)))).toEqual({ mwr: 100 / base, base });
  });

  it('has no jumps as a deposit gets larger', () => {
    for (const dollars of [1990, 2000, 2010, 2190, 9000]) {
      const seen = book([bitcoin(1, 1), cash(51, dollars)], closes([...Array(99).fill(1000), 1200]));
      expect(calculatePeriodStats(seen)?.mwr).toBeCloseTo(200 / (1000 + dollars / 2), 12);
    }
  });

  it('is missing if the loss is larger than the average capital', () => {
    const joined = book(
      [
        bitcoin(1, 1),
        cash(91, 8000),
        createOperation(day(91), 'buy', { asset: 'BTC', qty: 8, price: 1000, fund: 'USDT' }),
      ],
      closes([...Array(95).fill(1000), 800]),
    );
    expect(calculatePeriodStats(joined)).toMatchObject({ pnl: -1800, base: 1500, mwr: null });
    expect(calculatePeriodStats(joined)?.twr).toBeCloseTo(-0.2, 12);
  });
});

/** Generates random operations that a user may enter. `at` is the day of March. */
const act = record({
  at: integer({ min: 1, max: 12 }),
  type: constantFrom('deposit', 'withdraw', 'buy', 'sell', 'transfer', 'loss', 'income'),
  qty: integer({ min: 1, max: 50 }),
  fund: constantFrom('USDT', 'ext'),
});

it('the returns of two adjacent periods multiply to that of the whole period, for any history', () => {
  assert(
    property(array(act, { maxLength: 20 }), integer({ min: 1, max: 11 }), (acts, cut) => {
      const ops = acts.map(({ at, type, ...fields }) =>
        createOperation(day(at), type, { asset: 'BTC', toAsset: 'ETH', price: 1000, ...fields }),
      );
      const seen = book(
        [bitcoin(1, 1), ...ops],
        closes([1000, 1010, 990, 1200, 800, 1000, 1, 1000, 5000, 900, 950, 1000]),
      );
      const [whole, before, after] = [
        calculatePeriodStats(seen),
        calculatePeriodStats(seen, null, day(cut)),
        calculatePeriodStats(seen, day(cut + 1)),
      ];
      const chained = (1 + (before?.twr ?? 0)) * (1 + (after?.twr ?? 0)) - 1;
      expect(chained).toBeCloseTo(whole?.twr ?? NaN, 6);
      expect((before?.pnl ?? 0) + (after?.pnl ?? 0)).toBeCloseTo(whole?.pnl ?? NaN, 6);
    }),
  );
});

describe('the days of a period', () => {
  const seen = book(
    [bitcoin(1, 1)],
    [
      createClosedDay(day(1), { BTC: 1000 }),
      createClosedDay(day(3), { BTC: 1000 }),
      createClosedDay(day(6), { BTC: 1000 }),
    ],
  );
  const live = createLiveView(seen, {}, day(7), NO_BITCOIN_AND_USDC_PRICES);

  it('end with today unless it is closed', () => {
    expect(listDayViewsWithToday(seen, live).map((view) => view.d)).toEqual([1, 3, 6, 7].map(day));
    expect(listDayViewsWithToday(seen, { ...live, d: day(6) }).map((view) => view.live)).toEqual([
      undefined,
      undefined,
      undefined,
    ]);
    expect(listDayViewsInRange(seen, day(2), day(6), live).map((view) => view.d)).toEqual([3, 6].map(day));
    expect(listDayViewsInRange(seen, day(4), day(5), live)).toEqual([]);
  });

  it('also cover the days after them that have no figures', () => {
    expect([0, 1, 2, 5, 6, 7].map((n) => findViewCoveringDay(seen, day(n))?.d ?? null)).toEqual(
      [1, 1, 1, 3, 6].map(day).concat(null as never),
    );
  });
});

it('the candle of a day without live prices shows only the day’s income', () => {
  const seen = book(
    [bitcoin(1, 1), cash(2, 500), cash(4, 600)],
    [
      createClosedDay(day(1), { BTC: 1000 }),
      createClosedDay(day(2), { BTC: 1100 }),
      createClosedDay(day(3), { BTC: 1200 }, { ohlc: { o: 1610, h: 1900, l: 1500, c: 1700 } }),
      // The stored open, high and low mix values from before and after a deposit.
      createClosedDay(day(4), { BTC: 1250 }, { ohlc: { o: 1700, h: 2350, l: 1690, c: 2350 } }),
    ],
  );
  expect(createValueCandles(seen, day(2))).toMatchObject([
    { o: 1500, h: 1600, l: 1500, c: 1600, pnl: 100 },
    { o: 1610, h: 1900, l: 1500, c: 1700 },
    { o: 2300, h: 2350, l: 2300, c: 2350 },
  ]);
  expect(createValueCandles(seen, day(2), day(2), 'RUB')).toMatchObject([{ o: 148_500, c: 158_400 }]);
});

it('the figures in a currency start on the first day with its exchange rate', () => {
  const seen = book(
    [bitcoin(1, 1)],
    [createClosedDay(day(1), { BTC: 1000 }, { fx: null }), ...closes([0, 1000, 1100]).slice(1)],
  );
  expect(calculatePeriodStats(seen, null, null, null, 'RUB')).toMatchObject({
    from: day(2),
    pnl: 10_037.5,
    mwr: 10_037.5 / 99_000,
  });
  expect(calculateMoneyWeightedReturn(seen, seen.views, 'RUB').base).toBe(99_000);
  expect(createValueCandles(seen, null, null, 'RUB').map(({ l }) => l)).toEqual([99_000, 99_125]);
  expect(calculatePeriodStats(seen, null, day(1), null, 'RUB')).toBeNull();
  expect(calculatePeriodStats(seen)?.from).toBe(day(1));
});

describe('the categories', () => {
  const categories = [
    { name: 'Фонд', plan: 0, color: '#111111', fund: true },
    { name: 'BTC', plan: 0.5, color: '#222222' },
    { name: 'Акции', plan: 0.1, color: '#333333' },
    { name: 'ETH', plan: 0, color: '#444444' },
  ];

  it('are compared with their plan, and an empty category is listed only if it has a planned share', () => {
    const seen = book([bitcoin(1, 1)], closes([1000]), { categories });
    const { total, rows } = compareAllocationWithPlan(seen, {
      ...seen.views[0],
      cats: { BTC: 750, Фонд: 250, ETH: 0.003, Старая: 5 },
    } as never);
    expect(total).toBeCloseTo(1005.003, 9);
    expect(rows.map((row) => row.name)).toEqual(['Фонд', 'BTC', 'Акции', 'Старая']);
    expect(rows[2]).toMatchObject({
      value: 0,
      share: 0,
      dev: -0.1,
      planValue: total * 0.1,
      devValue: total * 0.1,
      fund: false,
    });
  });

  it('list what they hold, the largest first', () => {
    const seen = book(
      [bitcoin(1, 1), createOperation(day(1), 'deposit', { asset: 'USDT', qty: 10, cat: 'BTC' })],
      closes([1000]),
    );
    expect(listAssetsByCategory(seen)['BTC']).toEqual([
      { kind: 'asset', id: 'BTC', q: 1, p: 1000, v: 1000 },
      { kind: 'asset', id: 'USDT', q: 10, p: 1, v: 10 },
    ]);
  });
});
