import { expect, it } from 'vitest';
import type { ComputedDiary } from '../../../diary/document/computed-diary';
import { createLiveView } from '../../../diary/days/live-view';
import { computeDiaryOn, createClosedDay, createCoin, createDiary, createOperation } from '../../../diary/fixture';
import { listInflowsAndOutflows } from '../../../diary/ledger/flows';
import { NO_BITCOIN_AND_USDC_PRICES } from '../../../diary/rates/market-snapshot';
import { getExchangeRatesOnDay } from '../../../diary/rates/rates-on-day';
import { convertDollarsAtDayRate } from '../../../diary/rates/day-in-currency';
import type { OperationType } from '../../../diary/types';
import { sum } from '../../../foundation/lists';
import { type InflowConversion, sumDepositsAndWithdrawalsByBucket } from './inflow';

const TODAY = '2024-03-07';
const EVER = { from: null, to: null };

const countingOf = (book: ComputedDiary, currency: string): InflowConversion => ({
  all: [...book.views, createLiveView(book, {}, TODAY, NO_BITCOIN_AND_USDC_PRICES)],
  cur: currency,
  convert: (usd, view, code) => (view ? convertDollarsAtDayRate(view, usd, code) : null),
});

it.each([[['2024-03-05', '2024-03-06']], [[]]])(
  'purchases of tenge are counted as the same number of tenge, also before the closed days %j',
  (days) => {
    const tenge = { asset: 'KZT', qty: 1_000_000, price: 1 / 480, fund: 'ext' };
    const ops = ['2024-01-02', '2024-03-06', TODAY].map((d) => createOperation(d, 'buy', tenge));
    const doc = createDiary({ ops, days: days.map((d) => createClosedDay(d, {}, { fxs: { KZT: 500 } })) });
    doc.assets.push(createCoin('KZT', { source: 'tv', tv: 'FX_IDC:KZTUSD', cur: 'USD', sym: null }));
    Object.assign(doc.settings, { curList: ['USD', 'KZT'], fiats: { KZT: { src: 'manual', manual: 510 } } });
    const book = computeDiaryOn(doc, TODAY);
    const months = sumDepositsAndWithdrawalsByBucket(
      countingOf(book, 'KZT'),
      listInflowsAndOutflows(book, null, null),
      EVER,
      'M',
    );
    expect(months.map(({ b }) => b)).toEqual(['2024-01-01', '2024-03-01']);
    expect(sum(months, ({ inn }) => inn)).toBeCloseTo(3_000_000, 4);
  },
);

const moved = (d: string, type: OperationType, qty: number) => createOperation(d, type, { asset: 'USDT', qty });

it('inflow before the first closed day is converted at the exchange rate of its own day', () => {
  const days = [createClosedDay('2024-03-05', {}, { fxs: { KZT: 500 } })];
  const doc = createDiary({ ops: [moved('2024-01-02', 'deposit', 10), moved('2024-03-05', 'deposit', 1)], days });
  Object.assign(doc.settings, { curList: ['KZT'], ratesBefore: { '2024-01-02': { KZT: { rate: 440 } } } });
  const book = computeDiaryOn(doc, TODAY);
  const counting: InflowConversion = {
    ...countingOf(book, 'KZT'),
    ratesThen: (day) => getExchangeRatesOnDay(book, day),
  };
  const months = sumDepositsAndWithdrawalsByBucket(counting, listInflowsAndOutflows(book, null, null), EVER, 'M');
  expect(months.map(({ inn }) => inn)).toEqual([4400, 500]);
});

it('deposits and withdrawals of one day are summed separately; those of a day with a report or after a gap aren’t counted', () => {
  const doc = createDiary({
    ops: [
      moved('2024-01-03', 'deposit', 40),
      moved('2024-03-04', 'deposit', 70),
      moved('2024-03-05', 'deposit', 1500),
      moved('2024-03-05', 'withdraw', 6000),
    ],
    days: [createClosedDay('2024-03-04', {}), createClosedDay('2024-03-05', {})],
  });
  const sums = (): unknown => {
    const book = computeDiaryOn(doc, TODAY);
    const buckets = sumDepositsAndWithdrawalsByBucket(
      countingOf(book, 'USD'),
      listInflowsAndOutflows(book, null, null),
      EVER,
      'M',
    );
    return buckets.map(({ b, inn, out }) => [b, inn, out]);
  };
  expect(sums()).toEqual([
    ['2024-01-01', 40, 0],
    ['2024-03-01', 1570, -6000],
  ]);
  doc.days.unshift(
    { d: '2024-01-02', src: 'excel', usd: 500, pnl: 0 },
    { d: '2024-01-03', src: 'excel', usd: 570, pnl: 30 },
  );
  expect(sums()).toEqual([
    ['2024-01-01', 40, 0],
    ['2024-03-01', 1500, -6000],
  ]);
});
