import { beforeEach, expect, it, vi } from 'vitest';
import { createClosedDay, createCoin, createDiary, createOperation } from '../../../diary/fixture';
import { engine } from '../../../diary/engine';
import type { DayRecord } from '../../../diary/types';
import { state } from '../../state';
import { convertDollars } from '../format-money';
import { getAmountInDisplayCurrency } from './amounts';

const BOUGHT = '2021-09-10';
const FIRST = '2024-03-04';
const apple = createOperation(BOUGHT, 'buy', { asset: 'AAPL', qty: 10, price: 150, fund: 'ext' });

beforeEach(() => void vi.useFakeTimers({ now: new Date('2024-03-06T12:00') }));

/**
 * Returns what ten shares cost in the currency `cur`, first as the list of assets shows it, then as the journal does.
 */
function paid(cur: string, more: DayRecord[] = []): unknown[] {
  const doc = createDiary({
    assets: [createCoin('AAPL', { source: 'tv', tv: 'NASDAQ:AAPL', cur: 'USD', sym: null })],
    ops: [apple],
    days: [
      ...more,
      createClosedDay(FIRST, { AAPL: 170 }, { fx: 90, btcPx: 60_000, fxs: { KZT: 450, PLN: 4 } }),
      createClosedDay('2024-03-05', { AAPL: 175 }, { fx: 95, btcPx: 65_000, fxs: { KZT: 470, PLN: 5 } }),
    ],
  });
  const then = { RUB: { rate: 73 }, KZT: { rate: 425 }, BTC: { rate: 1 / 45_000 } };
  Object.assign(doc.settings, { displayCur: cur, curList: ['USD', 'RUB', 'BTC', 'KZT', 'PLN'] });
  Object.assign(doc.settings, { ratesBefore: { [BOUGHT]: then } });
  engine.set(doc);
  state.live = engine.liveView({ AAPL: { p: 180 }, BTC: { p: 70_000 } });
  const [row] = engine.assetRows(state.live, cur);
  return [convertDollars(row?.cost, state.live), getAmountInDisplayCurrency(apple)];
}

it.each([
  ['USD', 1500],
  ['RUB', 1500 * 73],
  ['KZT', 1500 * 425],
  ['BTC', 1500 / 45_000],
  // The złoty's rate on the day of the purchase is unknown, so the rate of the first closed day is used.
  ['PLN', 1500 * 4],
])('a purchase before the first closed day is converted to %s at the rate of its own day', (cur, sum) => {
  expect(paid(cur)).toEqual([expect.closeTo(sum, 8), expect.closeTo(sum, 8)]);
});

it('a restored closed day’s own exchange rate is used for its purchase', () => {
  expect(paid('RUB', [createClosedDay(BOUGHT, { AAPL: 149 }, { fx: 74 })])).toEqual([expect.closeTo(111_000), 111_000]);
});
