import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import '../../app/app';
import { engine } from '../../diary/engine';
import { createClosedDay, createCoin, createDiary, createOperation } from '../../diary/fixture';
import type { LiveView } from '../../diary/types';
import { HOUR } from '../../foundation/time/durations';
import { series } from '../../market/series';
import {
  calculateCumulativePnl,
  calculatePnlAndReturn,
  type ReturnPeriodCode,
  getReturnPeriodOrToday,
  getSignAfterRounding,
  downsample,
} from './key-figures';

const TODAY = '2026-03-10';

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(`${TODAY}T12:00:00`) });
});
afterEach(() => {
  vi.useRealTimers();
});

/**
 * Opens a diary with ten bitcoins, bought for $1000 in total, and returns its live figures. A dollar cost 80 rubles
 * until yesterday and costs 100 rubles now.
 */
function tenCoins(): LiveView {
  const closes = {
    '2025-12-30': 100,
    '2025-12-31': 110,
    '2026-02-28': 120,
    '2026-03-01': 130,
    '2026-03-08': 150,
    '2026-03-09': 160,
  };
  const doc = createDiary({
    ops: [createOperation('2025-12-30', 'buy', { asset: 'BTC', qty: 10, price: 100, fund: 'ext' })],
    days: Object.entries(closes).map(([day, price]) => createClosedDay(day, { BTC: price }, { fx: 80 })),
  });
  Object.assign(doc.settings, { fxMode: 'cbr', fxCbr: { value: 100, ts: Date.now() } });
  engine.set(doc);
  return engine.liveView({ BTC: { p: 165 } });
}

describe('the income and return of a period', () => {
  const CASES: [ReturnPeriodCode, string, income: number, ret: number][] = [
    ['1D', 'USD', 50, 50 / 1600],
    ['1W', 'USD', 350, 350 / 1300],
    ['MTD', 'USD', 450, 450 / 1200],
    ['YTD', 'USD', 550, 550 / 1100],
    ['ALL', 'USD', 650, 650 / 1000],
    ['1D', 'RUB', 165_000 - 128_000, 37_000 / 128_000],
    ['YTD', 'RUB', 165_000 - 88_000, 77_000 / 88_000],
    ['ALL', 'BTC', 0, 0],
  ];
  test.each(CASES)('are right for %s in %s', (code, currency, income, ret) => {
    const live = tenCoins();
    const figures = calculatePnlAndReturn(code, live, currency);
    expect(figures?.income).toBeCloseTo(income, 6);
    expect(figures?.ret).toBeCloseTo(ret, 6);
    expect(calculateCumulativePnl(code, live, currency).at(-1)).toBeCloseTo(income, 6);
  });

  test('without live prices, today’s income is unknown unless some was entered, and a longer period ends at the last close', () => {
    tenCoins();
    // A currency needs no live price, so the price of the pound alone must not make today's income known.
    engine.addAsset(createCoin('GBP', { source: 'tv', tv: 'FX_IDC:GBPUSD', sym: null }));
    engine.addOp({ d: '2026-03-09', type: 'deposit', asset: 'GBP', qty: 0.01, price: 1 });
    const unquoted = engine.liveView({ GBP: { p: 1 } });
    expect(calculatePnlAndReturn('1D', unquoted, 'USD')?.income).toBeNull();
    expect(calculatePnlAndReturn('MTD', unquoted, 'USD')?.income).toBe(400);
    engine.addOp({ d: TODAY, type: 'income', asset: 'USDT', qty: 7 });
    expect(calculatePnlAndReturn('1D', engine.liveView({}), 'USD')?.income).toBe(7);
  });

  test.each([
    ['halved while it was small, a quarter up once it was large', 100, 99, -0.375],
    ['a quarter up all the time', 50, 0, null],
  ])(
    'include the time-weighted return only if it differs visibly from the money-weighted one: %s',
    (_, first, joins, own) => {
      const small = createOperation('2026-03-01', 'deposit', { asset: 'BTC', qty: 1, price: first });
      const days = [
        createClosedDay('2026-03-01', { BTC: first }),
        createClosedDay('2026-03-04', { BTC: 50 }),
        createClosedDay('2026-03-05', { BTC: 50 }),
      ];
      engine.set(
        createDiary({
          ops: [small, createOperation('2026-03-05', 'deposit', { asset: 'BTC', qty: joins, price: 50 })],
          days,
        }),
      );
      const figures = calculatePnlAndReturn('ALL', engine.liveView({ BTC: { p: 62.5 } }), 'USD');
      expect(figures?.twr).toBe(own);
    },
  );

  test('are those of today for an unknown period, and missing if the live view has no date', () => {
    expect(getReturnPeriodOrToday('2Y')[0]).toBe('1D');
    engine.set(createDiary());
    expect(calculatePnlAndReturn('MTD', { ...engine.liveView({}), d: '' }, 'USD')).toBeNull();
  });
});

test('today’s line has a point for each hour, and a deposit doesn’t count as income', () => {
  const live = { ...tenCoins(), usd: 2150, pnl: 50, d: TODAY };
  const hour = (at: number, c: number, more: object = {}) => {
    return { t: new Date(`${TODAY}T00:00:00`).getTime() + at * HOUR, o: c, h: c, l: c, c, d: TODAY, ...more };
  };
  const hours = [hour(0, 1590), hour(1, 2120, { flow: 500 }), hour(2, 2150, { live: true })];
  const cached = vi.spyOn(series, 'portfolioCached').mockReturnValue(hours);
  expect(calculateCumulativePnl('1D', live, 'USD')).toEqual([0, -10, 20, 50]);
  cached.mockReturnValue(null);
  expect(calculateCumulativePnl('1D', live, 'USD')).toEqual([0, 50]);
  cached.mockRestore();
});

test('a long line is reduced to 120 points and keeps its first and last one', () => {
  const points = Array.from({ length: 400 }, (_, i) => i);
  const line = downsample(points);
  expect([line.length, line[0], line[1], line.at(-1)]).toEqual([120, 0, 3, 399]);
  expect(downsample(points.slice(0, 120))).toHaveLength(120);
});

test('an amount too small to be shown is neither a gain nor a loss', () => {
  expect([
    getSignAfterRounding(0.004, 'USD'),
    getSignAfterRounding(-0.005, 'USD'),
    getSignAfterRounding(-0.006, 'USD'),
    getSignAfterRounding(0.000001, 'BTC'),
    getSignAfterRounding(-0.0000001, 'BTC'),
    getSignAfterRounding(null, 'USD'),
  ]).toEqual([0, 0, -1, 1, 0, 0]);
});
