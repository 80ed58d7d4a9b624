import { describe, expect, it } from 'vitest';
import { computeDiaryOn, createClosedDay, createDiary, createOperation } from '../../../diary/fixture';
import type { DayRecord, DayView, Operation } from '../../../diary/types';
import { calculatePeriodStats } from '../../../diary/figures/returns';
import { createRebasedGrowthLine, listDailyGrowthAndBitcoinPrices } from './growth';
import { chooseDistinctColor } from './distinct-color';
import {
  getSelectionToStore,
  listAvailableAssetLines,
  listAvailableCategoryLines,
  selectVisibleChartLines,
} from './available-lines';
import { calculateCumulativeExchangeRateGains, getDollarSellingRate } from './rates';

function viewsOf(days: DayRecord[], ops: Operation[] = []): DayView[] {
  const doc = createDiary({ days, ops });
  doc.settings.curList = ['USD', 'RUB', 'EUR', 'KZT'];
  return computeDiaryOn(doc, '2024-12-31').views;
}

const values = (points: readonly { v: number | null }[]) => points.map(({ v }) => v && Number(v.toFixed(6)));

describe('the chart that compares the portfolio’s growth with bitcoin', () => {
  const reports = viewsOf([
    { d: '2024-01-01', usd: 100, fx: 90 },
    { d: '2024-01-02', usd: 110, btcPx: 1000 },
    { d: '2024-03-01', usd: 500, fx: 100, btcPx: 1500 },
    { d: '2024-03-02', usd: 550, fx: 100 },
  ]);
  const closes = new Map(Object.entries({ '2024-01-03': 1200, '2024-03-02': 3000 }));

  it('has a gap between reports that are far apart, while bitcoin continues at the last known exchange rate', () => {
    const rows = listDailyGrowthAndBitcoinPrices(reports, 'RUB', closes);
    expect(rows).toHaveLength(62);
    expect(rows.slice(1, 4).map(({ index, btc }) => [index, btc])).toEqual([
      [1.1, 90_000],
      [null, 108_000],
      [null, null],
    ]);
    expect(rows.at(-1)).toEqual({ d: '2024-03-02', index: expect.closeTo(1.21), btc: 300_000 });
  });

  it('starts each line at zero on the first day of the period that has a value', () => {
    const rows = listDailyGrowthAndBitcoinPrices(reports, 'USD', closes);
    expect(values(createRebasedGrowthLine(rows, 'btc', null).slice(0, 3))).toEqual([null, 0, 0.2]);
    expect(values(createRebasedGrowthLine(rows, 'index', '2024-02-01').slice(-2))).toEqual([0, 0.1]);
  });

  it('ends at the portfolio’s return for the same days', () => {
    const prices = { '2024-03-01': 110, '2024-03-02': 99, '2024-03-03': 120 };
    const days = Object.entries(prices).map(([d, BTC]) => createClosedDay(d, { BTC }));
    const book = computeDiaryOn(
      createDiary({
        days,
        ops: [createOperation('2024-03-01', 'buy', { asset: 'BTC', qty: 1, price: 100, fund: 'ext' })],
      }),
      '2024-03-04',
    );
    const rows = listDailyGrowthAndBitcoinPrices(book.views, 'USD', new Map());
    for (const from of [null, '2024-03-01', '2024-03-02', '2024-03-03'])
      expect(createRebasedGrowthLine(rows, 'index', from).at(-1)?.v).toBeCloseTo(
        calculatePeriodStats(book, from)?.twr ?? NaN,
        9,
      );
  });

  it.each([
    ['#E0B040', '#22C97A'],
    ['#FF0020', '#FF0020'],
    ['#FF0010', '#22C97A'],
    ['#888888', '#888888'],
    ['rgb(247,147,26)', 'rgb(247,147,26)'],
  ])('replaces the accent colour %s by %s if it is too similar to bitcoin’s', (accent, drawn) => {
    expect(chooseDistinctColor(accent, '#F7931A', ['#FFCC00', '#22C97A'])).toBe(drawn);
  });
});

describe('the chart of categories and assets', () => {
  const all = viewsOf(
    ['2024-03-01', '2024-03-02'].map((d) => createClosedDay(d, { BTC: 100, ETH: 10 })),
    [
      createOperation('2024-03-01', 'deposit', { asset: 'USDT', qty: 5 }),
      createOperation('2024-03-01', 'deposit', { asset: 'ETH', qty: 1, price: 10 }),
      createOperation('2024-03-02', 'withdraw', { asset: 'ETH', qty: 1, price: 10 }),
      createOperation('2024-03-02', 'deposit', { asset: 'BTC', qty: 1, price: 100 }),
    ],
  );

  it('offers a line for each asset that was ever held', () => {
    expect(listAvailableAssetLines(all, all[1]?.a, ['SOL', 'ETH', 'BTC'])).toEqual({
      current: ['a:BTC'],
      past: ['a:ETH'],
    });
  });

  it.each<[chosen: string[] | null, drawn: string[]]>([
    [null, ['c:BTC', 'c:Валютный фонд']],
    [['c:Gone'], ['c:BTC', 'c:Валютный фонд']],
    [
      ['c:ETH', 'c:Gone', 'c:BTC'],
      ['c:BTC', 'c:ETH'],
    ],
    [[], []],
  ])('with the chosen lines %j, shows %j', (chosen, drawn) => {
    expect(selectVisibleChartLines(listAvailableCategoryLines(all, all[1]?.cats), chosen)).toEqual(drawn);
  });

  it('includes what is bought later if all current lines were chosen', () => {
    const first = listAvailableCategoryLines(all.slice(0, 1), all[0]?.cats);
    const stored = getSelectionToStore(first, new Set(first.current));
    expect(selectVisibleChartLines(listAvailableCategoryLines(all, all[1]?.cats), stored)).toContain('c:BTC');
  });
});

describe('the exchange rate of a national currency', () => {
  const all = viewsOf(
    [
      createClosedDay('2024-03-01', {}, { fx: 80, fxs: { EUR: 0.9 } }),
      createClosedDay('2024-03-02', {}, { fx: 90, fxs: { KZT: 450 } }),
      createClosedDay('2024-03-04', {}, { fx: 100 }),
    ],
    [createOperation('2024-03-01', 'deposit', { asset: 'USDT', qty: 5 })],
  );

  it('is unknown on a day that only has a rate copied from a later day, even if another currency’s is known', () => {
    expect(['EUR', 'KZT'].map((currency) => all.map((view) => getDollarSellingRate(view, currency)))).toEqual([
      [0.9, 0.9, 0.9],
      [null, 450, 450],
    ]);
  });

  it('changes the value of the deposits made so far; without a rate, the change is unknown', () => {
    const deposits = [
      { op: { d: '2024-03-03' }, rub: 950, usd0: 10 },
      { op: { d: '2024-03-02' }, rub: 92, usd0: 1 },
    ];
    expect(values(calculateCumulativeExchangeRateGains(all, deposits, 'RUB', 0))).toEqual([-2, 58]);
    expect(values(calculateCumulativeExchangeRateGains(all, deposits, 'GEL', 0))).toEqual([null, null]);
  });
});
