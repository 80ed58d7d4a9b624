import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { engine } from '../../diary/engine';
import { createClosedDay, createCoin, createDiary, createOperation } from '../../diary/fixture';
import { getEndOfDay, getStartOfDay } from '../../foundation/time/days';
import { HOUR } from '../../foundation/time/durations';
import { convertCandles } from './currency-candles';
import { groupPortfolioCandles } from './daily-candles';
import { type PortfolioCandle, PortfolioValuation } from './valuation';

beforeEach(() => void vi.useFakeTimers({ now: new Date('2024-03-07T12:00') }));
afterEach(() => void vi.useRealTimers());

const still = (worth: number, flow = 0) => [worth, worth, worth, worth, flow];
const shown = (candles: PortfolioCandle[], step: number) =>
  convertCandles(candles, 'KZT', step).map(({ o, h, l, c, flow = 0 }) => [o, h, l, c, flow].map(Math.round));

it('money held in tenge has a constant value in tenge in every hour, also on the day of its deposit', () => {
  const tenge = { asset: 'KZT', price: 1 / 505, time: '09:00' };
  const doc = createDiary({
    ops: [
      createOperation('2024-03-04', 'deposit', { ...tenge, qty: 2_000_000 }),
      createOperation('2024-03-05', 'deposit', { ...tenge, qty: 5_000_000 }),
    ],
    days: [500, 520].map((KZT, i) => createClosedDay(`2024-03-0${4 + i}`, {}, { fxs: { KZT } })),
  });
  doc.assets.push(createCoin('KZT', { source: 'tv', tv: 'FX_IDC:KZTUSD', cur: 'USD', sym: null }));
  doc.settings.curList = ['USD', 'KZT'];
  engine.set(doc);
  const valuation = new PortfolioValuation(engine, { now: Date.now(), live: null, prices: {}, lastOf: () => null });
  const hours = valuation.buildCandles(new Map(), getStartOfDay('2024-03-05'), getEndOfDay('2024-03-05'), HOUR);
  const [few, all, came] = [2_000_000, 7_000_000, 5_000_000];
  const before = Array<number[]>(9).fill(still(few));
  expect(shown(hours, HOUR)).toEqual([...before, still(all, came), ...Array<number[]>(14).fill(still(all))]);
  const fours = [still(few), still(few), still(all, came), still(all), still(all), still(all)];
  expect(shown(groupPortfolioCandles(hours, '4h'), 4 * HOUR)).toEqual(fours);
});
