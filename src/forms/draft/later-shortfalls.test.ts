import { expect, it } from 'vitest';
import { engine } from '../../diary/engine';
import { createDiary, createOperation } from '../../diary/fixture';
import { addDays, getToday } from '../../foundation/time/days';
import { findLaterShortfalls } from './later-shortfalls';

const DAY = addDays(getToday(), -5);
const FUND = 'Валютный фонд';
const at = (time: string) => ({ time, t: engine.momentOf(DAY, time) });
const buy = (time: string, qty: number, fields = {}) =>
  createOperation(DAY, 'buy', {
    asset: 'BTC',
    qty,
    price: 100,
    fund: 'USDT',
    cat: 'BTC',
    payCat: FUND,
    ...at(time),
    ...fields,
  });

it('a purchase entered before another one of the same day reports the money that the later one then lacks', () => {
  engine.set(
    createDiary({
      ops: [createOperation(DAY, 'deposit', { asset: 'USDT', qty: 1000, price: 1, ...at('09:00') }), buy('18:00', 8)],
    }),
  );
  const short = (late: ReturnType<typeof buy>) =>
    findLaterShortfalls(late, { before: engine.stateBefore(late), catsOn: true });
  expect(short(buy('12:00', 5))).toEqual([{ cat: FUND, id: 'USDT', from: DAY, to: null, units: 300 }]);
  expect(short(buy('12:00', 2))).toEqual([]);
  // This purchase itself lacks the money. Only shortages of later operations are reported here.
  expect(short(buy('19:00', 5))).toEqual([]);
});
