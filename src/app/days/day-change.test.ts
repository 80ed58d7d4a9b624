import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { DAY } from '../../foundation/time/durations';
import { dayBase, dayChange, isOutdated, keepDayOpen, lastMidnight } from './day-change';

const MIDNIGHT = Date.UTC(2024, 2, 6);
const candle = (t: number, o: number, c: number) => ({ t, o, c });

beforeEach(() => {
  vi.useFakeTimers({ now: MIDNIGHT + 3_600_000 });
});
afterEach(() => {
  vi.useRealTimers();
});

it('counts from the close before midnight, else from the day’s own open', () => {
  const [before, own] = [candle(MIDNIGHT - DAY, 90, 100), candle(MIDNIGHT, 101, 110)];
  expect([
    dayBase([before, own], MIDNIGHT),
    dayBase([own], MIDNIGHT),
    dayBase([candle(MIDNIGHT - DAY, 0, 0), own], MIDNIGHT),
    dayBase([], MIDNIGHT),
  ]).toEqual([100, 101, 101, 0]);
});

it('takes the base of its own day alone, then what the exchange says of 24 hours', () => {
  const quote = { p: 110, open: 88, ch24: 0.5 };
  expect(dayChange('BTC', undefined)).toBeNull();
  expect(dayChange('BTC', quote)).toBeCloseTo(0.25);
  keepDayOpen('BTC', lastMidnight(), 100);
  expect([dayChange('BTC', quote), isOutdated('BTC')]).toEqual([expect.closeTo(0.1), false]);
  vi.advanceTimersByTime(DAY);
  expect([dayChange('BTC', quote), isOutdated('BTC'), isOutdated('ETH')]).toEqual([expect.closeTo(0.25), true, false]);
  expect(dayChange('BTC', { p: 110, ch24: 0.5 })).toBe(0.5);
  expect(dayChange('BTC', { p: 0 })).toBeNull();
});
