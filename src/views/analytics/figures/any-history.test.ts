/** Checks with random diaries that figures shown on several cards agree. */
import { array, assert, boolean, constantFrom, integer, option, property, record, uniqueArray } from 'fast-check';
import { describe, expect, it } from 'vitest';
import { createLiveView } from '../../../diary/days/live-view';
import { listDayViewsWithToday, listDayViewsInRange } from '../../../diary/days/find-views';
import { calculatePeriodStats } from '../../../diary/figures/returns';
import { computeDiaryOn, createClosedDay, createDiary, createOperation } from '../../../diary/fixture';
import { listInflowsAndOutflows } from '../../../diary/ledger/flows';
import { NO_BITCOIN_AND_USDC_PRICES } from '../../../diary/rates/market-snapshot';
import { convertDollarsAtDayRate } from '../../../diary/rates/day-in-currency';
import type { DayView, OperationType } from '../../../diary/types';
import type { AnalyticsTimeframe } from './buckets';
import { calculateTimeWeightedReturn, calculatePnlByBucket } from './income';
import { getInflowDateRangeOfBucket, sumDepositsAndWithdrawalsByBucket, listInflowItems } from './inflow';
import { sum } from '../../../foundation/lists';
import { addDays } from '../../../foundation/time/days';

const TODAY = '2024-02-10';
/**
 * Generates a random day that is between `back` and 60 days before today. These 60 days include the beginning of a
 * year.
 */
const dayUpTo = (back: number) => integer({ min: back, max: 60 }).map((n) => addDays(TODAY, -n));
const amount = integer({ min: 1, max: 4000 }).map((n) => n / 100);

const operation = record({
  d: dayUpTo(0),
  type: constantFrom<OperationType[]>('deposit', 'withdraw', 'buy', 'sell', 'income', 'adjust'),
  asset: constantFrom('USDT', 'BTC', 'ETH'),
  fund: constantFrom('USDT', 'ext'),
  asFlow: boolean(),
  qty: amount,
  price: amount,
  /** The inflow that the user has entered for this operation instead of the computed one; null if none was entered. */
  counts: option(constantFrom(0, 17, -5), { freq: 2 }),
});

/** Generates a random diary with a period, a timeframe and a currency. Few of the diary's days are closed, or none. */
const situation = record({
  ops: array(operation, { maxLength: 20 }),
  days: uniqueArray(record({ d: dayUpTo(1), BTC: amount, ETH: amount, fx: amount }), { selector: ({ d }) => d }),
  byHand: array(record({ d: dayUpTo(0), v: constantFrom(100, -30) }), { maxLength: 3 }),
  from: option(dayUpTo(0), { freq: 2 }),
  to: option(dayUpTo(0), { freq: 2 }),
  tf: constantFrom<AnalyticsTimeframe[]>('D', 'W', 'M', 'Q', 'Y'),
  cur: constantFrom('USD', 'RUB', 'BTC'),
}).map(({ ops, days, byHand, from, to, tf: timeframe, cur: currency }) => {
  const doc = createDiary({
    ops: ops.map(({ d, type, counts: _, ...fields }, i) => createOperation(d, type, { ...fields, id: String(i) })),
    days: days.map(({ d, fx, ...prices }) => createClosedDay(d, prices, { fx })),
  });
  doc.settings.curList = ['USD', 'RUB', 'BTC'];
  const book = computeDiaryOn(doc, TODAY);
  const live = createLiveView(book, { BTC: { p: 20 }, ETH: { p: 7 } }, TODAY, NO_BITCOIN_AND_USDC_PRICES);
  const edits = {
    items: Object.fromEntries(ops.flatMap(({ counts }, i) => (counts === null ? [] : [[`op:${i}`, counts]]))),
    extra: byHand.map((one, i) => ({ ...one, id: String(i), note: '', t: 0 })),
  };
  return {
    book,
    live,
    all: listDayViewsWithToday(book, live),
    edits,
    period: { from, to },
    tf: timeframe,
    cur: currency,
  };
});

const RUNS = { numRuns: 300 };
const near = (value: number) => expect.closeTo(value, 6 - Math.ceil(Math.log10(Math.max(1, Math.abs(value)))));
const net = ({ inn, out }: { inn: number; out: number }): number => inn + out;

describe('for random diaries', () => {
  it('the income and returns of the buckets add up to those of the period', () => {
    assert(
      property(situation, ({ book, live, period: { from, to }, tf: timeframe, cur: currency }) => {
        const buckets = calculatePnlByBucket(listDayViewsInRange(book, from, to, live), timeframe, currency);
        const summary = calculatePeriodStats(book, from, to, live, currency);
        const grown = buckets.reduce((all, bucket) => all * (1 + calculateTimeWeightedReturn(bucket, currency)), 1);
        expect(sum(buckets, ({ pnl }) => pnl)).toEqual(near(summary?.pnl ?? 0));
        expect(grown - 1).toEqual(near(summary?.twr ?? 0));
      }),
      RUNS,
    );
  });

  it('the inflow of the buckets adds up to that of the period, from the first closed day on', () => {
    assert(
      property(situation, ({ book, live, all, period, tf: timeframe, cur: currency }) => {
        const first = book.views[0]?.d;
        if (!first) return;
        const from = period.from && period.from > first ? period.from : first;
        const counting = {
          all,
          cur: currency,
          convert: (usd: number, view?: DayView) => (view ? convertDollarsAtDayRate(view, usd, currency) : null),
        };
        const buckets = sumDepositsAndWithdrawalsByBucket(
          counting,
          listInflowsAndOutflows(book, null, null),
          { ...period, from },
          timeframe,
        );
        expect(sum(buckets, net)).toEqual(
          near(calculatePeriodStats(book, from, period.to, live, currency)?.flows ?? 0),
        );
      }),
      RUNS,
    );
  });

  it('every inflow and every correction is counted once, in the bucket whose breakdown lists it', () => {
    assert(
      property(situation, ({ book, all, edits, period, tf: timeframe }) => {
        book.doc.inflowEdits = edits;
        const items = listInflowsAndOutflows(book, null, null);
        const listed = (from: string | null, to: string | null): number =>
          sum(listInflowsAndOutflows(book, from, to), ({ flow }) => flow);
        expect(sum(listInflowItems(all, items), ({ usd }) => usd)).toEqual(near(listed(null, null)));
        for (const bucket of sumDepositsAndWithdrawalsByBucket(
          { all, cur: 'USD', convert: (usd) => usd },
          items,
          period,
          timeframe,
        )) {
          const { from, to } = getInflowDateRangeOfBucket(all, bucket.b, timeframe, period);
          expect(net(bucket)).toEqual(near(listed(from, to)));
        }
      }),
      RUNS,
    );
  });
});
