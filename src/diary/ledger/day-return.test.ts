import { describe, expect, it } from 'vitest';
import { computeDiaryOn, createClosedDay, createDiary, createOperation } from '../fixture';
import { calculatePeriodStats } from '../figures/returns';
import type { DayRecord, Diary, NewOperation, Operation, OperationType } from '../types';

/** Creates an operation on bitcoin. `date` is a day of 2024 such as "03-01". */
function btc(date: string, type: OperationType, qty: number, fields: Partial<NewOperation> = {}): Operation {
  return createOperation(`2024-${date}`, type, { asset: 'BTC', qty, ...fields });
}

/** Creates closed days from bitcoin's prices by date. */
function closes(prices: Record<string, number>): DayRecord[] {
  return Object.entries(prices).map(([date, BTC]) => createClosedDay(`2024-${date}`, { BTC }));
}

const percent = (fraction: number | null | undefined) => Number(((fraction ?? NaN) * 100).toFixed(2)) + 0;

/** Histories for which a simple calculation gives returns such as −100 % or −248 %. */
describe('the returns of unusual histories', () => {
  it.each<[name: string, doc: Partial<Diary>, days: number[], whole: number]>([
    [
      'a deposit on a day that stayed open is no income',
      {
        ops: [btc('03-01', 'deposit', 1, { price: 1000 }), btc('03-02', 'deposit', 0.5, { price: 1000 })],
        days: closes({ '03-01': 1000, '03-03': 1000, '03-04': 1100 }),
      },
      [0, 0, 10],
      10,
    ],
    [
      'all taken out, and money brought in again months later',
      {
        ops: [
          btc('01-01', 'deposit', 1, { price: 1000 }),
          btc('01-03', 'withdraw', 1, { price: 1050 }),
          btc('06-01', 'deposit', 2, { price: 2000 }),
        ],
        days: closes({ '01-01': 1000, '01-02': 1050, '01-03': 1050, '03-01': 1500, '06-01': 2100, '06-02': 2100 }),
      },
      [0, 5, 0, 0, 5, 0],
      10.25,
    ],
    [
      'a coin moved away without a price empties the portfolio',
      {
        ops: [btc('03-01', 'deposit', 1, { price: 1000 }), btc('03-02', 'withdraw', 1)],
        days: closes({ '03-01': 1000, '03-02': 1010 }),
      },
      [0, 1],
      1,
    ],
    [
      'a large deposit after a month with next to nothing',
      {
        ops: [btc('03-01', 'deposit', 0.001, { price: 1000 }), btc('04-01', 'deposit', 10, { price: 1000 })],
        days: closes({ '03-01': 1000, '03-31': 1000, '04-01': 1000, '04-02': 1020 }),
      },
      [0, 0, 0, 2],
      2,
    ],
    [
      'fifty times as much joins ten days before the end',
      {
        ops: [btc('01-01', 'deposit', 1, { price: 1000 }), btc('12-20', 'deposit', 50, { price: 1000 })],
        days: closes({ '01-01': 1000, '12-19': 1000, '12-20': 1000, '12-30': 900 }),
      },
      [0, 0, 0, -10],
      -10,
    ],
    [
      'more taken out of a gain than was ever put in',
      {
        ops: [btc('01-01', 'deposit', 1, { price: 1000 }), btc('02-01', 'withdraw', 0.4, { price: 3000 })],
        days: closes({ '01-01': 1000, '01-31': 3000, '02-01': 3000, '12-30': 3000 }),
      },
      [0, 200, 0, 0],
      200,
    ],
    [
      'a coin bought years before the first day that was closed',
      {
        ops: [createOperation('2021-01-01', 'buy', { asset: 'BTC', qty: 1, price: 60_000, fund: 'ext' })],
        days: closes({ '03-01': 45_000, '03-02': 49_500 }),
      },
      [0, 10],
      10,
    ],
    [
      'a coin bought with outside money and sold the same day',
      {
        ops: [
          btc('03-01', 'deposit', 0.01, { price: 1000 }),
          btc('03-02', 'buy', 1, { price: 1000, fee: 1, fund: 'ext' }),
          btc('03-02', 'sell', 1, { price: 990, fee: 1, fund: 'ext', time: '18:00' }),
        ],
        days: closes({ '03-01': 1000, '03-02': 1000, '03-03': 1000 }),
      },
      [0, -1.19, 0],
      -1.19,
    ],
    [
      "one's own coins moved, written down as brought in and taken out",
      {
        ops: [
          btc('03-01', 'deposit', 1, { price: 1000 }),
          btc('03-02', 'deposit', 1, { price: 1100 }),
          btc('03-02', 'withdraw', 1, { price: 1100, time: '18:00' }),
        ],
        days: closes({ '03-01': 1000, '03-02': 1100 }),
      },
      [0, 10],
      10,
    ],
    [
      'reports that stop for months',
      {
        days: [
          { d: '2024-01-01', src: 'excel', usd: 1000, pnl: 0, fx: 100 },
          { d: '2024-04-01', src: 'excel', usd: 50_000, pnl: 49_000, fx: 100 },
          { d: '2024-04-02', src: 'excel', usd: 51_000, pnl: 1000, fx: 100 },
        ],
      },
      [0, 0, 2],
      2,
    ],
  ])('%s', (_, fields, days, whole) => {
    // With a constant exchange rate, the return in rubles equals that in dollars.
    const standing = fields.days?.map((one) => ({ ...one, fx: 100 })) ?? [];
    const computed = computeDiaryOn(createDiary({ ...fields, days: standing }), '2024-12-31');
    const result = calculatePeriodStats(computed);
    expect({
      days: computed.views.map((view) => percent(view.ret)),
      whole: percent(result?.twr),
    }).toEqual({ days, whole });
    expect(percent(calculatePeriodStats(computed, null, null, null, 'RUB')?.twr)).toBeCloseTo(whole, 1);
  });
});
