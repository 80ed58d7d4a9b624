import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { DAY } from '../../foundation/time/durations';
import { findMidnightPriceInCandles, getMarketChangeToday, cacheMidnightPrice, getLastMidnight } from './day-change';

const MIDNIGHT = Date.UTC(2024, 2, 6);
const candle = (t: number, o: number, c: number) => ({ t, o, c });

beforeEach(() => {
  vi.useFakeTimers({ now: MIDNIGHT + 3_600_000 });
});
afterEach(() => {
  vi.useRealTimers();
});

it('a day’s change starts from the last close before midnight, else from the day’s own opening price', () => {
  const [before, own] = [candle(MIDNIGHT - DAY, 90, 100), candle(MIDNIGHT, 101, 110)];
  expect([
    findMidnightPriceInCandles([before, own], MIDNIGHT),
    findMidnightPriceInCandles([own], MIDNIGHT),
    findMidnightPriceInCandles([candle(MIDNIGHT - DAY, 0, 0), own], MIDNIGHT),
    findMidnightPriceInCandles([], MIDNIGHT),
  ]).toEqual([100, 101, 101, 0]);
});

it('today’s change is unknown until today’s midnight price is, and uses no other price instead', () => {
  const quote = { p: 110, open: 88, ch24: 0.5 };
  expect([getMarketChangeToday('BTC', undefined), getMarketChangeToday('BTC', quote)]).toEqual([null, null]);
  cacheMidnightPrice('BTC', getLastMidnight(), 100);
  expect([getMarketChangeToday('BTC', quote), getMarketChangeToday('BTC', { p: 0 })]).toEqual([
    expect.closeTo(0.1),
    null,
  ]);
  vi.advanceTimersByTime(DAY);
  expect(getMarketChangeToday('BTC', quote)).toBeNull();
});
