import { expect, onTestFinished, test, vi } from 'vitest';
import { OperationFormValues } from './operation-form-values';
import { getToday } from '../../foundation/time/days';

function purchase(): OperationFormValues {
  const entry = new OperationFormValues({ type: 'buy', d: getToday(), time: '12:00' }, ['price']);
  entry.setMarketPrice(500);
  return entry;
}

test('today’s market price isn’t used for an earlier day', () => {
  const entry = purchase();
  entry.setAmount('qty', 2);
  expect(entry.draft).toMatchObject({ qty: 2, price: 500, sum: 1000 });
  entry.chooseDay('2026-01-05');
  expect(entry.draft).toMatchObject({ qty: 2, price: null, sum: null });

  // The market price of the earlier day arrives. It isn't used for today either.
  entry.setMarketPrice(80);
  entry.chooseDay(getToday());
  expect(entry.needsPrice).toBe(true);
  entry.typed.price = 500;
  expect(entry.draft).toMatchObject({ qty: 2, price: 500, sum: 1000 });
});

test('a typed quantity and sum stay when the day changes', () => {
  const entry = purchase();
  entry.setAmount('qty', 2);
  entry.setAmount('sum', 100);
  entry.chooseDay('2026-01-05');
  expect(entry.draft).toMatchObject({ qty: 2, price: 50, sum: 100 });
});

test('an operation of an earlier day comes last on that day, unless a time was typed', () => {
  const entry = purchase();
  const timeOn = (day: string) => {
    entry.chooseDay(day);
    return entry.typed.time;
  };
  expect([timeOn('2026-01-05'), timeOn(getToday())]).toEqual(['23:59', '12:00']);
  entry.typed.time = '10:30';
  expect(timeOn('2026-01-05')).toBe('10:30');
});

test.each([
  ['buy', '23:59'],
  ['deposit', '22:00'],
] as const)(
  'in a form that was opened on the evening before, a %s moved to today gets the current time, and moved back %s',
  (type, evening) => {
    vi.useFakeTimers({ now: new Date(2026, 0, 9, 22, 0) });
    onTestFinished(() => void vi.useRealTimers());
    const entry = new OperationFormValues({ type, d: getToday(), time: '22:00' }, ['price']);
    const times = ['2026-01-10', '2026-01-09', '2026-01-10'].map((day, minute) => {
      vi.setSystemTime(new Date(2026, 0, 10, 8, minute));
      entry.chooseDay(day);
      return entry.typed.time;
    });
    expect(times).toEqual(['08:00', evening, '08:02']);
  },
);

test('a deposit for an earlier day comes before what was paid with it', () => {
  const entry = purchase();
  entry.chooseDay('2026-01-05');
  entry.chooseType('deposit');
  expect(entry.typed.time).toBe('12:00');
});

test.each([
  ['at the end of its day gets the current time today', '23:59', '08:15'],
  ['keeps its time', '07:30', '07:30'],
])('a stored purchase %s when its day is corrected', (_, time, expected) => {
  vi.useFakeTimers({ now: new Date(2026, 0, 9, 8, 15) });
  onTestFinished(() => void vi.useRealTimers());
  const entry = new OperationFormValues({ type: 'buy', d: '2026-01-05', time }, ['qty', 'price']);
  entry.beginEdit(false);
  const times = ['2026-01-09', '2026-01-05'].map((day) => {
    entry.chooseDay(day);
    return entry.typed.time;
  });
  expect(times).toEqual([expected, time]);
});

test.each([
  ['comes last on that day', 12_345, '23:59'],
  ['keeps a time that was typed', 59_999, '08:10'],
])('a stored purchase of today that is moved to an earlier day %s', (_, msOfMinute, expected) => {
  vi.useFakeTimers({ now: new Date(2026, 0, 9, 8, 15) });
  onTestFinished(() => void vi.useRealTimers());
  const t = new Date(2026, 0, 9, 8, 10).getTime() + msOfMinute;
  const entry = new OperationFormValues({ type: 'buy', d: '2026-01-09', time: '08:10', t }, ['qty', 'price']);
  entry.beginEdit(false);
  const times = ['2026-01-05', '2026-01-09'].map((day) => {
    entry.chooseDay(day);
    return entry.typed.time;
  });
  expect(times).toEqual([expected, '08:10']);
});
