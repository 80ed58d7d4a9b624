import { describe, expect, it } from 'vitest';
import { computeDiaryOn, createClosedDay, createCoin, createDiary, createOperation } from '../fixture';
import {
  getFirstDayWithHoldings,
  getFirstOperationDay,
  listIntradayHoldings,
  getUnitsHeldOnDayIfKnown,
  areStakingRewardsStale,
} from '../ledger/ledger';
import { createStartingHoldings } from '../ledger/baseline';
import { NO_BITCOIN_AND_USDC_PRICES } from '../rates/market-snapshot';
import { appendClosedDayToDocument } from './compute-diary';
import type { DayRecord, DayView, Diary, Stake } from '../types';

const TODAY = '2024-06-30';

function report(d: string, usd: number, fields: Partial<DayRecord> = {}): DayRecord {
  return { d, src: 'excel', usd, fx: 90, btcPx: 50_000, rub: usd * 90, btc: usd / 50_000, pnl: null, ...fields };
}

type Figures = Partial<Pick<DayView, 'd' | 'usd' | 'flow' | 'pnl' | 'ret' | 'gap'>>;

function nearly(value: unknown): unknown {
  if (typeof value !== 'number') return value;
  return expect.closeTo(value, 9);
}

function near(figures: Figures): object {
  return Object.fromEntries(Object.entries(figures).map(([name, value]) => [name, nearly(value)]));
}

function views(fields: Partial<Diary>): DayView[] {
  return computeDiaryOn(createDiary(fields), TODAY).views;
}

describe('the figures of closed days', () => {
  it.each<[name: string, fields: Partial<Diary>, expected: Figures[]]>([
    [
      'reports: the flow is what the income leaves of the change',
      {
        days: [
          report('2024-03-01', 1050, { pnl: 50 }),
          report('2024-03-02', 1600, { pnl: 50 }),
          report('2024-03-03', 1500),
        ],
      },
      [
        { flow: 0, pnl: 50, ret: 0.05 },
        { flow: 500, pnl: 50, ret: 50 / 1550 },
        { flow: 0, pnl: -100, ret: -100 / 1600 },
      ],
    ],
    [
      'a report 45 days later goes on, one 46 days later begins anew',
      {
        days: [report('2024-01-01', 1000), report('2024-02-15', 1100), report('2024-04-01', 9000, { pnl: 4000 })],
      },
      [{ ret: 0 }, { pnl: 100, ret: 0.1 }, { gap: 46, pnl: 0, flow: 0, ret: 0 }],
    ],
    [
      'own operations after reports without quantities begin anew',
      {
        days: [
          report('2024-03-01', 1000),
          createClosedDay('2024-03-05', { BTC: 100 }),
          createClosedDay('2024-03-06', { BTC: 110 }),
        ],
        ops: [createOperation('2024-03-04', 'deposit', { asset: 'BTC', qty: 2, price: 100 })],
      },
      [{ usd: 1000 }, { usd: 200, gap: 4, pnl: 0, flow: 0, ret: 0 }, { usd: 220, pnl: 20, ret: 0.1 }],
    ],
    [
      'money brought in works from the start of its day, money taken out until its end',
      {
        days: [createClosedDay('2024-03-01', {}), createClosedDay('2024-03-02', {}), createClosedDay('2024-03-03', {})],
        ops: [
          createOperation('2024-03-01', 'deposit', { asset: 'USDT', qty: 1000 }),
          createOperation('2024-03-02', 'deposit', { asset: 'USDT', qty: 500 }),
          createOperation('2024-03-02', 'income', { asset: 'USDT', qty: 40 }),
          createOperation('2024-03-03', 'withdraw', { asset: 'USDT', qty: 500 }),
          createOperation('2024-03-03', 'income', { asset: 'USDT', qty: 20 }),
        ],
      },
      [
        { flow: 1000, pnl: 0, ret: 0 },
        { flow: 500, pnl: 40, ret: 40 / 1500 },
        { flow: -500, pnl: 20, ret: 20 / 1540 },
      ],
    ],
    [
      'days closed before the first operation have nothing to show',
      {
        days: [createClosedDay('2024-03-01', { BTC: 9 }), createClosedDay('2024-03-03', { BTC: 10 })],
        ops: [
          createOperation('2024-02-01', 'note'),
          createOperation('2024-03-02', 'deposit', { asset: 'BTC', qty: 1, price: 9 }),
        ],
      },
      [{ d: '2024-03-03', usd: 10, pnl: 0, ret: 0 }],
    ],
    [
      'without a close, a coin counts what its operations paid',
      {
        days: [
          createClosedDay('2024-03-01', {}),
          createClosedDay('2024-03-03', {}),
          createClosedDay('2024-03-04', { ETH: 7 }),
          createClosedDay('2024-03-05', {}),
        ],
        ops: [
          createOperation('2024-03-01', 'income', { asset: 'ETH', qty: 1 }),
          createOperation('2024-03-02', 'buy', { asset: 'ETH', qty: 1, price: 5, fund: 'ext' }),
          createOperation('2024-03-03', 'buy', { asset: 'ETH', qty: 1, price: 6, fund: 'ext' }),
        ],
      },
      [{ usd: 5 }, { usd: 18 }, { usd: 21 }, { usd: 21 }],
    ],
  ])('%s', (_, fields, expected) => {
    expect(views(fields)).toMatchObject(expected.map(near));
  });

  it('use the last known exchange rates on days without their own', () => {
    const days = [
      createClosedDay('2024-03-01', { BTC: 100 }, { fx: 80, fxs: { KZT: 450 } }),
      createClosedDay('2024-03-02', {}, { fx: null, btcPx: null }),
      createClosedDay('2024-03-03', {}, { fx: 90, fxs: { EUR: 0.9 } }),
    ];
    expect(views({ days, ops: [createOperation('2024-03-01', 'deposit', { asset: 'USDT', qty: 100 })] })).toMatchObject(
      [
        { rub: 8000, btc: 1, fxs: { KZT: 450 } },
        { fx: 80, btcPx: 100, rub: 8000, btc: 1 },
        { rub: 9000, fxs: { KZT: 450, EUR: 0.9 } },
      ],
    );
  });
});

describe('a baseline from an imported report', () => {
  const doc = createDiary({
    days: [
      report('2024-03-31', 100, { cats: { BTC: 100 }, assets: { BTC: { q: 1, p: 105 } } }),
      createClosedDay('2024-04-01', { BTC: 105 }),
      createClosedDay('2024-04-02', { BTC: 110 }),
    ],
    ops: [
      createOperation('2024-03-31', 'deposit', { asset: 'BTC', qty: 50, price: 1 }),
      createOperation('2024-04-02', 'deposit', { asset: 'BTC', qty: 1, price: 110 }),
    ],
  });
  doc.baseline = createStartingHoldings(doc, doc.days[0] ?? { d: '' });
  const computed = computeDiaryOn(doc, TODAY);

  it('has the holdings of the report, and ignores operations up to the report’s day', () => {
    expect(computed.ledger.finalState.q).toEqual({ BTC: 2 });
    // The holdings are worth 5 dollars more than the report's total. The difference counts as a flow on the next day.
    expect(computed.views).toMatchObject([
      { usd: 100 },
      { usd: 105, flow: 5, pnl: 0 },
      { usd: 220, flow: 110, pnl: 5 },
    ]);
  });

  it('separates days whose holdings come from reports from days that the ledger computes', () => {
    expect(['2024-03-30', '2024-03-31', '2024-04-01'].map((day) => getUnitsHeldOnDayIfKnown(computed, day))).toEqual([
      null,
      { BTC: 1 },
      { BTC: 1 },
    ]);
    expect([
      listIntradayHoldings(computed, '2024-03-31'),
      listIntradayHoldings(computed, '2024-04-02')?.map(({ q }) => q['BTC']),
    ]).toEqual([null, [1, 2]]);
    expect(getFirstDayWithHoldings(computed)).toBe('2024-03-31');
  });
});

it.each([
  ['written down later', createOperation('2024-03-09', 'note').t],
  ['whose moment is the next midnight since a flight', new Date('2024-03-02T00:00').getTime()],
])('an operation %s counts from the start of its own day', (_, t) => {
  const late = { ...createOperation('2024-03-01', 'deposit', { asset: 'USDT', qty: 5 }), t };
  const computed = computeDiaryOn(
    createDiary({ ops: [createOperation('2024-03-01', 'deposit', { asset: 'USDT', qty: 1 }), late] }),
    TODAY,
  );
  expect(listIntradayHoldings(computed, '2024-03-01')?.map(({ q }) => q['USDT'])).toEqual([undefined, 5, 6]);
});

describe('the first day with an operation', () => {
  it('is at most 400 days ago, and notes do not count', () => {
    const started = (d: string, days: DayRecord[] = []) =>
      computeDiaryOn(createDiary({ ops: [createOperation(d, 'deposit', { asset: 'USDT', qty: 1 })], days }), TODAY);
    expect(getFirstOperationDay(started('2024-06-01'), TODAY)).toBe('2024-06-01');
    expect(getFirstOperationDay(started('2020-01-01'), TODAY)).toBe('2023-05-27');
    expect(
      getFirstOperationDay(computeDiaryOn(createDiary({ ops: [createOperation('2024-06-01', 'note')] }), TODAY), TODAY),
    ).toBeNull();
    expect(getFirstDayWithHoldings(started('2024-06-01', [createClosedDay('2024-06-03', {})]), TODAY)).toBe(
      '2024-06-01',
    );
  });
});

it('appending a day adds up its assets in the same order as a rebuild, also with a numeric ticker', () => {
  const bought = ['BTC', 'ETH', '600519'].map((asset, i) =>
    createOperation('2024-03-01', 'buy', { asset, qty: [0.1, 0.7, 0.3][i] ?? 0, price: 1, fund: 'ext' }),
  );
  const [first, next] = ['2024-03-01', '2024-03-02'].map((d) => createClosedDay(d, { BTC: 1, ETH: 1, 600519: 1 }));
  const doc = createDiary({ ops: bought, days: first ? [first] : [] });
  doc.assets.push(createCoin('600519', { cat: 'BTC' }));
  const grown =
    next &&
    appendClosedDayToDocument(computeDiaryOn(doc, '2024-03-03'), next, NO_BITCOIN_AND_USDC_PRICES, '2024-03-03');
  expect(grown?.views.map(({ assetSum }) => assetSum)).toEqual([0.1 + 0.7 + 0.3, 0.1 + 0.7 + 0.3]);
});

it('staking rewards are outdated when a new day begins', () => {
  const stakes: Stake[] = [{ id: 's', asset: 'ETH', qty: 365, apr: 100, term: 0, start: '2024-06-01', payout: 'D' }];
  const computed = computeDiaryOn(createDiary({ stakes }), '2024-06-03');
  expect(computed.ledger.finalState.q).toEqual({ ETH: 2 });
  expect([areStakingRewardsStale(computed, '2024-06-03'), areStakingRewardsStale(computed, '2024-06-04')]).toEqual([
    false,
    true,
  ]);
});
